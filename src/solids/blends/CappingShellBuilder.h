// Caps of several flat faces that meet in creases, for loops that one face can't close.
#pragma once

#include "Triangulation/creasing/ACCurvedEdgeVertex.h"
#include "Triangulation/creasing/AutoCreasingVersion.h"
#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/curves/Tolerances.h"
#include "solids/blends/CappingShell.h"

class CurveLoop;
class Edge;
class GCurve;
class GeomGenerator;

// Seen against the normal, the outer loop runs counter-clockwise and the holes clockwise.
//
// Vertices have numbers: v is the start of input curve v, counted over all loops; those that are added on curves follow.
class CappingShellBuilder {
 public:
  // The loops and the geometry must outlive the builder.
  CappingShellBuilder(Arr<CurveLoop const*> const& loops, double const (*normal)[3], Geometry* geometry,
                      CappingHistInfo const& histInfo, bool reversedLoops, AutoCreasingVersion const* version);

  bool isValid() const { return m_isValid; }
  // Only for a valid builder. Faces made before a failure stay.
  Err buildFaces();

 private:
  struct InputCurve {
    GCurve const* curve;
    XYZ start;
    int startId;  // of the vertex in the history
    int next;     // the curve that follows in the loop
    Arr<ACCurvedEdgeVertex const*> addedVertices;
  };
  // From one vertex of a sub-region to the next.
  struct Side {
    int start, end = -1;
    int curve = -1;  // the input curve that it follows; -1: a crease
  };

  Err init(Arr<CurveLoop const*> const& loops, double const (*normal)[3]);
  Err findLocalFrame(GCurve const& firstCurve, XYZ const& normal);
  void addLoop(CurveLoop const& loop);

  Err computeSubRegions(Arr<Arr<Arr<int>>>* subRegions);
  Err assignAutoVertexIds();

  Err makeRegionFace(Arr<Arr<int>> const& region);
  Err makeRegionLoop(Arr<Side> const& sides, Owner<CurveLoop>* loop);
  Err shiftToStartCurve(Arr<Side> const& sides, CurveLoop& loop) const;
  Err findSides(Arr<int> const& regionLoop, Arr<Side>* sides) const;
  int findCurveOfSide(Side const& side) const;
  Err makeCurve(Side const& side, Owner<GCurve>* curve);
  Err trimToSide(Side const& side, GCurve& curve) const;

  Err stitchShellEdges();
  Err replaceSideEdge(InputCurve const& input);
  Err findPieces(InputCurve const& input, Edge const& sideEdge, Face* sideFace, Arr<Edge*>* pieces);

  bool isAdded(int vertex) const { return vertex >= m_inputs.size(); }
  ACCurvedEdgeVertex const& getAdded(int vertex) const { return *m_added[vertex - m_inputs.size()]; }
  int getVertexId(int vertex) const { return isAdded(vertex) ? getAdded(vertex).m_tag : m_inputs[vertex].startId; }
  XYZ getVertexPnt(int vertex) const;
  int getPartEdgeTag(int vertexId1, int vertexId2, GCurve const& curve);

  Geometry* m_geom;
  GeomGenerator* m_generator = nullptr;
  TessEpsCntrl m_tols;
  Trf m_toLocal;  // z along the normal, x along the first curve
  Arr<InputCurve> m_inputs;
  OwnerArr<ACCurvedEdgeVertex> m_added;
  CappingHistInfo m_histInfo;
  bool m_reversedLoops;
  AutoCreasingVersion m_version{1};
  bool m_isValid = false;
};
