// A piece of an operand's edge between neighbouring points of the graph. All that a Boolean of faces decides, it decides
// for such pieces.
#pragma once

#include "basalt/Codes.h"
#include "basalt/system/AString.h"
#include "booleans/faceBooleans/FbGraphEdge.h"

class Face;

// Where a segment lies. "On" a face means inside it or on its boundary.
enum FbEdgeSegmentType : int {
  FbesNotAssigned = 0,
  FbesIn0on1 = 1,   // of operand 0, on a face of operand 1
  FbesIn0off1 = 2,  // of operand 0, on none
  FbesIn1on0 = 3,
  FbesIn1off0 = 4,
};

enum FbEdgeSegmentStatus : int {
  FbssUnexpected = 0,     // not assigned yet
  FbssKeep = 1,           // stays in the result
  FbssDelete = 2,         // goes
  FbssKeepOverlap = 3,    // stays, and stands for its overlapping segment too
  FbssDeleteOverlap = 4,  // goes; its overlapping segment stands for it, if any does
  FbssCheckOverlap = 5,   // depends on the faces beside the overlap
  FbssMerged = 6,
};

enum FbEdgeSegmentOverlap : int {
  FboNone = 0,
  FboIn0 = 1,  // the segment overlaps another one and is of operand 0
  FboIn1 = 2,
};

// How two faces lie beside a common segment.
enum FbEdgeFaceOverlap : int {
  EfoNoOverlap = 0,  // no answer
  EfoSameSide = 1,
  EfoOppositeSides = 2,
  EfoOverlapsBoth = 3,
};

// Empty for any other value; the constant text is null then.
AString getFbEdgeSegmentTypeName(FbEdgeSegmentType type);
AString getFbEdgeSegmentStatusName(FbEdgeSegmentStatus status);
char const* getFbEdgeSegmentStatusNameAsConstChar(FbEdgeSegmentStatus status);
AString getFbEdgeSegmentOverlapName(FbEdgeSegmentOverlap overlap);

struct FbEdgeSegment {
  // Takes the next number of the thread. Both points list the segment from now on.
  FbEdgeSegment(FbGraphPoint* start, FbGraphPoint* end, FbGraphEdge* graphEdge);
  FbEdgeSegment(FbEdgeSegment const&) = delete;

  int getOperand() const { return m_pGraphEdge->m_nGeom; }
  // In either direction.
  bool hasEnds(FbGraphPoint const* a, FbGraphPoint const* b) const {
    return (m_pStartPnt == a && m_pEndPnt == b) || (m_pStartPnt == b && m_pEndPnt == a);
  }
  bool isKept() const;  // false, with a warning, before there is a status
  FbEdgeSegment* getOverlapSegment() const;

  // These need the edge of the graph edge, which goes when the edges are split.
  Err getMidpoint(XYZ* pnt) const;
  // As the face on that side has it. The direction is square to the edge, in the face.
  Err getMidpoint(int side, XYZ* pnt, XYZ* dir) const;

  FbGraphPoint* m_pStartPnt;
  FbGraphPoint* m_pEndPnt;
  FbGraphEdge* m_pGraphEdge;
  FbEdgeSegmentType m_nSegmentType = FbesNotAssigned;
  FbEdgeSegmentStatus m_nStatus = FbssUnexpected;
  int m_id;
  FbEdgeSegment* m_pOverlapSeg = nullptr;  // of the other operand, between the same points and along the same curve
  Face* m_pOpposingFaces[2] = {nullptr, nullptr};  // by side: the other operand's face on the same side of the overlap
  Face* m_pOverlapFace = nullptr;                  // the other operand's face inside which the segment lies
  int m_nFaceIndexToNull = -1;                     // the side on which the edge must give up its face; -1: none
  Edge* m_pEdge = nullptr;                         // carries the segment in the result; null unless the segment is kept
};

// Whether the face on a side of one segment and that on a side of the other lie on the same side of the curve that the
// segments share.
FbEdgeFaceOverlap categorizeFaceOverlap(FbEdgeSegment const* a, int sideA, FbEdgeSegment const* b, int sideB);
