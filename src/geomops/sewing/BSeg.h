// The pieces into which the border of the faces to replace is cut when it is projected onto the target faces.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/XYZ.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;
class Face;

// One piece of a projected border edge, in or outside a target face. Pieces form rings, which run as the border does in the
// loops of the faces to replace. A ring is known by its head; null is the empty one. Rings own nothing.
struct BSeg {
  bool m_b3DArc = false;              // the projected edge is an arc
  Edge* m_pEdge = nullptr;            // the border edge, later the edge that takes its place
  bool m_bEdgeReversed = false;       // that edge runs against the loop of the side face, which stays
  double m_edgeParam = UNSET_DOUBLE;  // where the piece starts on it, as the border runs; only SewShell_2_0 keeps it
  double m_param = UNSET_DOUBLE;      // where the piece starts on the projected edge
  Edge* m_pTargetEdge = nullptr;      // through which the projected edge comes in or goes out there, if it does
  double m_targetParam = UNSET_DOUBLE;
  EdgePnt m_targetPnt;
  bool m_bOverlap = false;            // it ran along the target edge up to there
  Face* m_pTargetFace = nullptr;      // null: the piece lies outside
  bool m_bAlongTargetNormal = false;  // the sides run through the target face along its normal
  Arr<EdgePnt> m_pnts;
  int m_side = -1;  // of the target face in m_pnts
  XYZ m_start{UNSET_DOUBLE, UNSET_DOUBLE, UNSET_DOUBLE};
  XYZ m_end{UNSET_DOUBLE, UNSET_DOUBLE, UNSET_DOUBLE};
  BSeg* m_pPrev = nullptr;
  BSeg* m_pNext = nullptr;

  Face* getSideFace() const;  // null: none
  Err getStartPoint(XYZ* out) const;
  double getTargetEdgeParam() const;
  // The points follow when the edge's faces change sides. Returns the new m_side.
  int swapSides();

  // Whether the projected edge leaves the face at this piece's start through the edge, or through the end of it at which a
  // walk along the boundary arrives. True: an evaluation failed.
  bool exitsFaceThroughEdge(Face const* face, Edge const* edge, double tol, double* param, EdgePnt const** pnt,
                            bool* exits) const;
};

// The pieces in order, from the head on.
Arr<BSeg*> getRingMembers(BSeg* ring);
// Both go in front of the head, thus behind the last.
void appendRing(BSeg*& ring, BSeg* other);
void appendBSegToRing(BSeg*& ring, BSeg* bseg);
void prependBSegToRing(BSeg*& ring, BSeg* bseg);  // it becomes the head
void removeBSegFromRing(BSeg*& ring, BSeg* bseg);
void sortBSegRing(BSeg*& ring, double BSeg::*param);
