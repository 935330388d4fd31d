// What every clipper of a view can do.
#pragma once

#include <cstdint>

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/nodes/NodeTypes.h"

enum NodeClipStatus : int32_t { NodeClipInside = 0, NodeClipOutside = INT32_MIN, NodeClipClipped = -1 };

// Clip planes come in pairs: a point, then the unit normal towards the side that is kept. A point is outside when it lies
// more than 1e-9 beyond a plane.
//
// Node arrays hold plain pointers: what is inside is handed back as the input node itself, which the caller must not
// delete. The order of the virtual operations is fixed.
class ClipInterface {
 public:
  virtual ~ClipInterface();
  virtual ClipInterface* clone() const = 0;  // the caller owns it
  virtual NodeClipStatus clipGNode(GNode* node, Arr<GNode*>* out, double const* pnt, double const* normal) = 0;
  virtual NodeClipStatus clipGNode(GNode* node, Arr<GNode*>* out) = 0;
  virtual NodeClipStatus clipGNodeLoop(Arr<GNode*>& loop, bool open, double const* pnt, double const* normal) = 0;
  virtual NodeClipStatus clipGNodeLoop(Arr<GNode*>& loop, bool open) = 0;
  virtual NodeClipStatus clipGNodeLoop(Arr<GNode*>& loop, bool open, Arr<Arr<GNode*>>* loops) = 0;
  // The last four may be null.
  virtual NodeClipStatus clipLine(double p0[3], double p1[3], double* params, Arr<double[3]>* starts,
                                  Arr<double[3]>* ends, Arr<double[2]>* ranges) = 0;
  virtual NodeClipStatus clipPoint(double const* p) = 0;
  virtual NodeClipStatus clipPolyLine(Arr<double[3]> const& pnts, Arr<double[3]>* polygon, Arr<Arr<double[3]>>* pieces,
                                      double const* params, Arr<double[2]>* outParams,
                                      Arr<double[2]>* outFractions) = 0;
  virtual NodeClipStatus clipPolyMesh(FacetedTopology const* mesh, Owner<FacetedTopology>& out) = 0;
  virtual NodeClipStatus checkNodeBox(Outline const& box) = 0;
  virtual NodeClipStatus pushNodeBox(Outline const& box) = 0;
  virtual void popNodeBox() = 0;
  virtual void setClipPlanes(Arr<double[3]> const& planes) = 0;
  virtual Arr<double[3]> const& getClipPlanes() const = 0;
  virtual void pushClipPlanes(Trf const& trf, bool fromFirst) = 0;
  virtual void transformClipPlanes(Trf const& trf) = 0;
  virtual void popClipPlanes() = 0;
  virtual void transformGNode(GNode* node, Trf const& trf) = 0;
  virtual void flipGNode(GNode* node) = 0;
  virtual void getGNodeEnds(GNode const* node, double start[3], double end[3]) = 0;
};

// Cuts a filled polygon, with the side that leads from its last corner back to the first. Written when something was cut off
// and something is left.
NodeClipStatus clipPolygon(ClipInterface& clipper, Arr<double[3]> const& corners, Arr<double[3]>& out);
