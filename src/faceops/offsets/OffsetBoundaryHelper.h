// The boundary of a face, offset into loops of curves.
#pragma once

#include <utility>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "curves/loops/CurveLoop.h"

class Edge;
class EdgeLoop;
class Face;
class Geometry;

// For each edge, its offset distances with the curves that they gave.
using OffsetCurvesOfEdges = crs::Map<Edge const*, Arr<std::pair<double const, GCurve const*>>>;

// The offset loops, in the order of the face's loops, and where their curves come from. The loops own the curves.
using OffsetBoundaryResult = std::pair<OwnerArr<CurveLoop>, OffsetCurvesOfEdges>;

// The edge that an offset curve was made from, and the distance.
using OffsetCurveOrigins = crs::Map<GCurve*, std::pair<Edge const*, double const>>;

// Where a line may bridge the gap between offset curves, they still meet up to this many times its length away.
constexpr double FARTHEST_MEETING_OVER_GAP = 1.81;

// Offsets a boundary edge by edge. How far an edge moves, and to what curve, is up to the derived class.
class OffsetBoundaryHelper {
 public:
  OffsetBoundaryHelper(OffsetBoundaryHelper const&) = delete;
  OffsetBoundaryHelper& operator=(OffsetBoundaryHelper const&) = delete;

  // The face whose loops are offset; null: it couldn't be made ready.
  virtual Face const* getFace() const { return m_pFace; }
  // Gives the caller a new curve that runs along the edge as its loop does, and tells the distance. ERR_NONE_FOUND, or a
  // success without a curve, leaves the edge out.
  virtual Err getOffsetCurve(Edge const& edge, GCurve** curve, double* offset) = 0;
  virtual ~OffsetBoundaryHelper();

  // Adds a loop for each closed loop of the face. The offset loops run as those of the face do, against them where its
  // normal is flipped. After a failure the loops finished before stay in the result.
  //
  // forSplit: of a planar face the loops must leave all that lies in no strip beside a side. Otherwise a curve may run on
  // past the strip of its side where that overtakes others.
  Err offsetFaceBoundary(OffsetBoundaryResult& result, bool forSplit = false);

 protected:
  OffsetBoundaryHelper(Face const* face, Geometry* geom, bool tagCurvesWithSideFace)
      : m_pFace(face), m_pGeom(geom), m_tagCurvesWithSideFace(tagCurvesWithSideFace) {}

  Err createOffsetCurveLoop(EdgeLoop const* loop, OffsetBoundaryResult& result, bool forSplit);
  // The curves as they come from the edges, one after the other, without meeting yet. origins may be null.
  Err getOffsetCurves(EdgeLoop const* loop, Owner<CurveLoop>& curves, OffsetCurveOrigins* origins);
  // Cuts or extends each curve to where it meets the next one, and removes those that their neighbours overtake.
  Err trimOffsetCurveLoop(CurveLoop* loop, OffsetCurveOrigins const& origins) const;

  Face const* const m_pFace;
  Geometry* const m_pGeom;
  bool const m_tagCurvesWithSideFace;
  OwnerArr<GCurve> m_offsetCurves;  // those that a derived class keeps for later
};
