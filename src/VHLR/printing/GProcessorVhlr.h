// The hidden-line engine of the two passes over a view: collects the faces of the first, and traces what is drawn in the
// second against them. Everything is on the page, with larger depths nearer to the eye.
#pragma once

#include "VHLR/bsp/GBspTreeVhlr.h"
#include "VHLR/printing/TracingPumps.h"
#include "pictor/draw/DrawTypes.h"

class FacetedTopology;
class GOutputVhlr;

class GProcessorVhlr {
 public:
  // The output isn't owned.
  GProcessorVhlr(GOutputVhlr* output, Outline const& page);
  // Waits for the tracing tasks first, which read the tree.
  ~GProcessorVhlr();

  // The facets of a mesh, whose points are given on the page. Those that face away are left out, or turned round when the
  // mesh is two-sided. The parameters are read only when there are any.
  void addPolymesh(GPolymeshAttrVhlr* attr, FacetedTopology const* mesh, Arr<double[3]> const& points,
                   Arr<double[2]> const& uvs, bool hasUVs, bool twoSided, bool reversed);
  // A convex polygon of one depth; uvs may be null. The processor owns the result.
  GBspTreeObjVhlrBase* addPolygon(GPolymeshAttrVhlr* attr, Arr<double[3]> const* points, Arr<double[2]> const* uvs);
  // Sorts the faces and paints what is visible of them. Only then can anything be traced.
  void updateTriangles(bool paintObjects);

  // The output pump is primed already.
  void preDrawViewport(PumpVhlrOutput& output);
  // Returns when all lines are traced.
  void postDrawViewport();

  void traceLine(GLineAttrVhlr* attr, double const p0[3], double const p1[3], double t0, double t1);
  // For the segments of a polyline: the pump has been told how many lines follow.
  void forkLineToTrace(PumpFork& pump, GLineAttrVhlr* attr, double const p0[3], double const p1[3], double t0,
                       double t1);
  void tracePoint(GLineAttrVhlr* attr, double const p[3]);
  // The tracing task's side: the visible pieces go to the pump.
  void traceLine(PumpTracing& pump, Owner<GLineVhlr> line) const;

  // Paints what is visible of a polygon that hides nothing.
  void tracePolygon(GPolymeshAttrVhlr* attr, Arr<double[3]> const& points, double const normal[3]);
  void tracePolymesh(GPolymeshAttrVhlr* attr, FacetedTopology const* mesh, Arr<double[3]> const& points, bool twoSided,
                     bool reversed);
  // Takes the point. True while there is no tree.
  bool getPointVisible(GPointVhlr* point, SiftLayer layer) const;

  PumpFork& getForkPump() { return m_forkPump; }
  GOutputVhlr* getOutput() const { return m_output; }

 private:
  GBspTreeObjVhlrBase* addObj(Owner<GBspTreeObjVhlrBase> face);

  Owner<GBspTreeVhlr> m_tree;
  OwnerArr<GBspTreeObjVhlrBase> m_objects;
  Outline const m_page;
  Outline m_extent;  // of all faces
  GOutputVhlr* const m_output;
  PumpFork m_forkPump;
  bool m_isSorted = false;
};
