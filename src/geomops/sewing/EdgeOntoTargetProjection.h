// One border edge, projected onto one target face and cut where it crosses the boundary of this.
#pragma once

#include "geomops/sewing/ShellSewer.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/EdgeOverlap.h"
#include "topology/PntWithinState.h"

class EdgeOntoTargetProjection {
 public:
  // The border edge is projected along the side face, which stays.
  EdgeOntoTargetProjection(ShellSewer& sewer, Edge* edge, Face* sideFace, Face* targetFace);
  virtual ~EdgeOntoTargetProjection() = default;

  Err project(BSeg*& ring);

 protected:
  struct Crossing {
    double m_param;
    EdgePnt m_pnt;  // on the projected edge
    double m_targetParam;
    EdgePnt m_targetPnt;
    bool m_isOverlap;
    double m_edgeParam = UNSET_DOUBLE;  // as that of the piece which starts there
  };

  // With an edge of the target face: those at which a piece starts. isApart, false before: the pieces found so far needn't
  // be compared again.
  virtual Err findCrossings(Edge const* targetEdge, Arr<Crossing>* crossings, bool* isApart) const;
  // The result is that of edgeEntersFace.
  virtual Err findDirection(Edge const* targetEdge, Crossing const& crossing, int* result) const;

  Edge* const m_edge;
  Face *const m_sideFace, *const m_targetFace;
  int const m_sideFaceSide, m_targetSide;  // on the border edge and on the projected one
  bool const m_isReversed;                 // the border edge runs against the loop of the side face
  TessEpsCntrl const& m_tols;
  ProjectedEdgeEnds m_ends;
  Owner<Edge> m_projected;

 private:
  BSeg* createPiece(double param, EdgePnt const& pnt, bool isInside);
  void evaluateOnTarget(EdgePnt const& pnt, XYZ* xyz) const;
  // Whether a place on the projected edge is the corner at its start or at its end, within the tolerance or several. Seen along
  // the side edge there.
  bool coincidesWithEnd(double param, bool atStart, int numTols = 1) const;
  Err addCrossings(BSeg*& ring);
  Err addCrossingsWithEdge(Edge* targetEdge, BSeg*& ring);
  static Arr<Crossing> toCrossings(Arr<ConstEdgeIntPnt> const& pnts, Arr<EdgeOverlap> const& overlaps);
  bool runsAlong(Edge const& targetEdge, Crossing const& crossing, bool isBefore) const;
  // Takes a crossing to the corner at the start if it coincides with that or, on flat faces, if the edges keep together up
  // to it.
  Err takeToStart(Edge const& targetEdge, Crossing* crossing) const;
  Err findWhetherItEnters(Edge const* targetEdge, Crossing const& crossing, bool* enters) const;
  // For a crossing at so small an angle that the direction doesn't tell the side: the piece does, where it has come away
  // from the target edge. If it never does, the result stays.
  Err findSideAhead(Edge const& targetEdge, Crossing const& crossing, int* result) const;
  Err findStateOfStart(BSeg const* ring, PntWithinState* state) const;
  Err addInitialPiece(BSeg*& ring);
  Err tracePieces(BSeg* ring);
  Err bringNextToFaces(BSeg* bseg) const;

  ShellSewer& m_sewer;
  bool m_isAlongNormal = false;
  crs::Map<BSeg const*, EdgePnt> m_startPnts;  // of all pieces, on the projected edge
};
