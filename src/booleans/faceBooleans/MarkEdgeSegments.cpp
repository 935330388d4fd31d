// Which segments stay in the result.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "booleans/faceBooleans/FaceBooleanSwitches.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceBooleanOps";

// Segments that coincide

void FbGraphEdge::getGraphEdgeSegments(FbEdgeSegmentSet* segments) const {
  // A segment is listed at both its ends, and a point may list segments of several edges. The
  // filter drops foreign ones and the set the repeats: an edge cut in two at a middle point gives
  // four finds and two segments.
  for (FbGraphPoint const* pnt : m_points) {
    for (FbEdgeSegment* segment : pnt->m_segments) {
      if (segment->m_pGraphEdge == this) segments->insert(segment);
    }
  }
}

static AString nameSegment(FbEdgeSegment const& segment) {
  return AString::format("%sEs%d[Gp%d,Gp%d]", operandMark(segment.getOperand()), segment.m_id,
                         segment.m_pStartPnt->m_id, segment.m_pEndPnt->m_id);
}

namespace {

// Finds out which segments of the two operands coincide. Each may do so with one other only.
class SegmentPairer {
 public:
  explicit SegmentPairer(FaceBooleanController const& controller) : m_controller(controller) {}

  // Starting from operand 0 is enough, since an overlap is recorded on both edges and pair() links
  // both segments. All pairs are made before the result is judged, so the trace names every
  // conflict.
  bool run() {
    for (int i = 0; i < m_controller.m_edgeSegments.size(); ++i) {
      FbEdgeSegment* const segment = m_controller.m_edgeSegments[i];
      if (segment->getOperand() == 0) pairAlongOverlaps(segment);
    }
    if (m_redundant[0].empty() && m_redundant[1].empty()) return true;
    if (isTracingFaceBoolean()) {
      for (int operand : {0, 1}) listRedundant(operand);
    }
    return A_FAIL(false, 5,
                  "A face has overlapping Edge segments, see Journal for details.  Currently this cannot be handled, "
                  "fix input faces or file an SPR for each special case.");
  }

 private:
  void pairAlongOverlaps(FbEdgeSegment* segment) {
    for (FbGraphEdge::Overlap const& overlap : segment->m_pGraphEdge->m_overlaps) {
      if (overlap.m_pOther->m_nGeom != 1) {
        A_WARN(5, "Unexpectedly, overlap in same geometry.");
        continue;
      }
      if (!segment->hasEnds(overlap.m_pStartPnt, overlap.m_pEndPnt)) continue;
      FbEdgeSegmentSet others;
      // The other edge may be cut at more places, so its segments are searched for one with the
      // ends of the overlap, in either direction, as the edges may run opposite ways.
      overlap.m_pOther->getGraphEdgeSegments(&others);
      for (FbEdgeSegment* other : others) {
        if (other->hasEnds(overlap.m_pStartPnt, overlap.m_pEndPnt)) pair(segment, other);
      }
    }
  }

  // Links two segments and notes conflicts with earlier partners. The same pair may come again.
  // Two partners of operand 1 are allowed if their edges stem from one; operand 0 needs no such
  // exception, since separateFromNeighbors() doubles only edges of operand 1.
  void pair(FbEdgeSegment* segment, FbEdgeSegment* other) {
    FbEdgeSegment *const before = segment->m_pOverlapSeg, *const otherBefore = other->m_pOverlapSeg;
    if (before && before != other && !areOfOneEdge(before, other)) {
      m_redundant[1].insert({other, before});
      traceFaceBoolean("REDUNDANT GEOM 1 EDGES: %s and %s\n", nameSegment(*before).c_str(),
                       nameSegment(*other).c_str());
    }
    if (otherBefore && otherBefore != segment) {
      m_redundant[0].insert({segment, otherBefore});
      traceFaceBoolean("REDUNDANT GEOM 0 EDGES: %s and %s\n", nameSegment(*otherBefore).c_str(),
                       nameSegment(*segment).c_str());
    }
    // The later partner replaces the earlier one, which still points to this segment. With B1 and
    // then B2 as partners of A, A leads to B2, but both lead to A.
    segment->m_pOverlapSeg = other;
    other->m_pOverlapSeg = segment;
    traceFaceBoolean("%s overlaps %s\n", nameSegment(*segment).c_str(), nameSegment(*other).c_str());
  }

  // Neighbours of which one was turned got an edge each.
  bool areOfOneEdge(FbEdgeSegment const* a, FbEdgeSegment const* b) const {
    // Copies and their halves hold the same source edge in m_doubledEdges. An edge that isn't
    // listed there matches nothing, not even itself.
    auto const& edges = m_controller.m_doubledEdges;
    auto const foundA = edges.find(a->m_pGraphEdge->m_pEdge), foundB = edges.find(b->m_pGraphEdge->m_pEdge);
    return foundA != edges.end() && foundB != edges.end() && foundA->second == foundB->second;
  }

  static void tell(AString const& line) {
    dbgPrintf("%s\n", line.c_str());
    journalFaceBoolean(line);
  }

  void listRedundant(int operand) const {
    if (m_redundant[operand].empty()) return;
    tell(AString::format("REDUNDANT GEOM %d EDGES:", operand));
    for (FbEdgeSegment const* segment : m_redundant[operand]) {
      FbGraphPoint const &start = *segment->m_pStartPnt, &end = *segment->m_pEndPnt;
      tell(AString::format("Edge (tag %d) has overlap between: param %g [%g,%g,%g] and param %g [%g,%g,%g]",
                           tagOf(segment->m_pGraphEdge->m_pEdge), start.m_edgeParams.at(segment->m_pGraphEdge),
                           start.m_pnt.x, start.m_pnt.y, start.m_pnt.z, end.m_edgeParams.at(segment->m_pGraphEdge),
                           end.m_pnt.x, end.m_pnt.y, end.m_pnt.z));
    }
  }

  FaceBooleanController const& m_controller;
  FbEdgeSegmentSet m_redundant[2];  // by operand
};

}

bool FaceBooleanController::identifyRedundantEdgeSegments() { return SegmentPairer(*this).run(); }

// The rule for each segment

bool FaceBooleanController::markUnusedEdgeSegments() {
  // By operation, segment type less one, and overlap. Of two segments that coincide that of operand 0 stands for both.
  constexpr auto NONE = FbssUnexpected, KEEP = FbssKeep, DROP = FbssDelete, CHECK = FbssCheckOverlap,
                 KEEP_BOTH = FbssKeepOverlap, DROP_TWIN = FbssDeleteOverlap;
  // NONE marks combinations that contradict each other: an operand in the overlap column of the
  // other, or a segment that lies on no face of the other operand but still has a twin. For
  // example, in a union a segment of operand 0 is kept off the faces of operand 1 and dropped on
  // them, but with a twin it gets CHECK.
  static constexpr FbEdgeSegmentStatus RULES[4][4][3] = {
      {{DROP, CHECK, NONE}, {KEEP, NONE, NONE}, {DROP, NONE, DROP_TWIN}, {KEEP, NONE, NONE}},      // union
      {{DROP, CHECK, NONE}, {KEEP, NONE, NONE}, {KEEP, NONE, DROP_TWIN}, {DROP, NONE, NONE}},      // difference
      {{KEEP, CHECK, NONE}, {DROP, NONE, NONE}, {KEEP, NONE, DROP_TWIN}, {DROP, NONE, NONE}},      // intersection
      {{KEEP, KEEP_BOTH, NONE}, {KEEP, NONE, NONE}, {KEEP, NONE, DROP_TWIN}, {DROP, NONE, NONE}},  // splitting
  };
  if (m_nFaceBooleanType < FbtUnion || m_nFaceBooleanType > FbtSplit)
    return A_FAIL(false, 5, "Bad m_nFaceBooleanType.");
  for (int i = 0; i < m_edgeSegments.size(); ++i) {
    FbEdgeSegment& segment = *m_edgeSegments[i];
    FbEdgeSegmentType const type = segment.m_nSegmentType;
    // An unassigned type, 0, would give the index -1 below.
    if (type < FbesIn0on1 || type > FbesIn1off0) return A_FAIL(false, 5, "Bad FbEdgeSegmentType.");
    FbEdgeSegmentOverlap const overlap = !segment.getOverlapSegment() ? FboNone
                                         : segment.getOperand() == 0  ? FboIn0
                                                                      : FboIn1;
    FbEdgeSegmentStatus const status = RULES[m_nFaceBooleanType][type - 1][overlap];
    if (status == FbssUnexpected) return A_FAIL(false, 5, "Unassigned deletion type.");
    // CHECK is provisional: resolveIndeterminateEdgeSegments() must run after this to turn it into
    // keeping or deleting.
    segment.m_nStatus = status;
    if (isTracingFaceBoolean())
      traceFaceBoolean("Es%dg%dt%d [Gp%d->Gp%d] (%s %s %s %s)\n", segment.m_id, segment.m_pGraphEdge->m_id,
                       tagOf(segment.m_pGraphEdge->m_pEdge), segment.m_pStartPnt->m_id, segment.m_pEndPnt->m_id,
                       getFaceBooleanTypeName(m_nFaceBooleanType).c_str(), getFbEdgeSegmentTypeName(type).c_str(),
                       getFbEdgeSegmentOverlapName(overlap).c_str(), getFbEdgeSegmentStatusName(status).c_str());
  }
  return true;
}

// Boundary pieces that an intersection would have twice

static void deleteIfSame(FbEdgeSegment const& segment, FbEdgeSegment* other, double tol) {
  // Common ends don't make two segments the same: the halves of a circle of radius 1 share theirs,
  // but their middles are 2 apart, so both stay. Only when the middles agree within the tolerance
  // is the second deleted. If a midpoint can't be had, both keep their status.
  if (!other->hasEnds(segment.m_pStartPnt, segment.m_pEndPnt)) return;
  XYZ middle, otherMiddle;
  if (segment.getMidpoint(&middle) || other->getMidpoint(&otherMiddle))
    return A_WARN(5, "getMidpoint() failed in identifyOverlappedSegments()");
  traceFaceBoolean("Es%d and Es%d the same ends\n", segment.m_id, other->m_id);
  if (vecDist(middle, otherMiddle) > tol) return;
  other->m_nStatus = FbssDelete;
  traceFaceBoolean("Es%d marked to FbssDelete\n", other->m_id);
}

bool FaceBooleanController::identifyOverlappedSegments() {
  if (m_nFaceBooleanType != FbtIntersect || DebugModes::FaceBooleanFabricCutting.isSet()) return true;
  traceFaceBoolean("\n");
  double const tol = m_pTessEpsCntrl->getVertexEps();
  // Each two entries meet once, and of two equal segments the one in the later entry goes.
  // Segments within one entry aren't compared.
  for (auto first = m_faceBoundarySegments.begin(); first != m_faceBoundarySegments.end(); ++first) {
    for (auto second = std::next(first); second != m_faceBoundarySegments.end(); ++second) {
      for (FbEdgeSegment const* segment : first->second) {
        if (!segment->isKept()) continue;
        for (FbEdgeSegment* other : second->second) {
          // Asked anew for each segment, since a previous one may have deleted this. Of three
          // equal ones in entries A, B and C, that in A deletes the other two, and that in B, no
          // longer kept, deletes nothing.
          if (other->isKept()) deleteIfSame(*segment, other, tol);
        }
      }
    }
  }
  return true;
}

// Segments that depend on the faces beside them

namespace {

// What the faces beside two segments that coincide have to do with each other.
struct FacesBesideOverlap {
  // Counts the pairs of partner faces that were compared. m_last has the answer for the last one,
  // so it speaks for the whole overlap only when there is one pair.
  int m_numPairs = 0;
  FbEdgeFaceOverlap m_last = EfoNoOverlap;
};

}

static void traceOpposingFace(FbEdgeSegment const& segment, int side, Face const* face, int otherSide,
                              Face const* otherFace) {
  int const operand = segment.getOperand();
  traceFaceBoolean("%sEs%dg%dt%d stores for %sF%dt%d opposing face %sF%dt%d\n", operandMark(operand), segment.m_id,
                   segment.m_pGraphEdge->m_id, tagOf(segment.m_pGraphEdge->m_pEdge), operandMark(operand), side,
                   tagOf(face), operandMark(1 - operand), otherSide, tagOf(otherFace));
}

// Compares the faces beside the segment with their partners beside the other, at most four pairs,
// and stores faces on the same side as each other's opposing faces. It reads the faces from the
// edges of the graph edges, so it must run before the segments take these over.
static bool compareFaces(FaceBooleanController const& controller, FbEdgeSegment* segment, FacesBesideOverlap* result) {
  FbEdgeSegment* const other = segment->m_pOverlapSeg;
  auto const& allPartners = controller.m_coSurfaceFaces[segment->getOperand()];
  for (int side : {0, 1}) {
    Face* const face = segment->m_pGraphEdge->m_pEdge->getFace(side);
    auto const partners = allPartners.find(face);
    if (!face || partners == allPartners.end()) continue;
    for (int otherSide : {0, 1}) {
      Face* const otherFace = other->m_pGraphEdge->m_pEdge->getFace(otherSide);
      if (!otherFace || !partners->second.count(otherFace)) continue;
      result->m_last = categorizeFaceOverlap(segment, side, other, otherSide);
      if (result->m_last == EfoNoOverlap) return A_FAIL(false, 5, "inconsistent--EfoNoOverlap");
      if (result->m_last == EfoSameSide) {
        segment->m_pOpposingFaces[side] = otherFace;
        // The other segment may be paired with one more, and then doesn't see this one.
        other->m_pOpposingFaces[otherSide] = face;
        traceOpposingFace(*segment, side, face, otherSide, otherFace);
      }
      ++result->m_numPairs;
    }
  }
  return true;
}

// Two single faces, whose boundaries run along each other.
static bool decideByFaces(FaceBooleanController const& controller, FbEdgeSegment* segment,
                          FacesBesideOverlap const& faces) {
  // The checks leave only edges without a face on side 1 and a single compared pair, so m_last is
  // the whole answer. Only segments of operand 0 get here, as the table gives CHECK to no others.
  if (controller.m_bKeepGeomWhole) return A_FAIL(false, 5, "unexpected check overlap case");
  if (segment->m_pGraphEdge->m_pEdge->getFace(1)) return A_FAIL(false, 5, "unexpected face found");
  if (segment->m_pOverlapSeg->m_pGraphEdge->m_pEdge->getFace(1))
    return A_FAIL(false, 5, "unexpected overlap face found");
  if (faces.m_numPairs != 1) return A_FAIL(false, 5, "unexpected overlap count found");

  // What is subtracted looks the other way, but the side on which it lies is the same.
  bool const keepsSameSide = controller.m_nFaceBooleanType != FbtDifference;
  // In a union, faces on opposite sides meet at the segment and the seam goes; on the same side it
  // borders both and stays. In a difference the two cases change places. EfoOverlapsBoth counts as
  // not the same side. The twin has FbssDeleteOverlap from the table already, so deleting this one
  // too leaves neither.
  segment->m_nStatus = (faces.m_last == EfoSameSide) == keepsSameSide ? FbssKeepOverlap : FbssDeleteOverlap;
  traceFaceBoolean("%sEs%dg%dt%d check overlap rule results in %s.\n", operandMark(segment->getOperand()),
                   segment->m_id, segment->m_pGraphEdge->m_id, tagOf(segment->m_pGraphEdge->m_pEdge),
                   getFbEdgeSegmentStatusNameAsConstChar(segment->m_nStatus));
  return true;
}

bool FaceBooleanController::resolveIndeterminateEdgeSegments() {
  for (int i = 0; i < m_edgeSegments.size(); ++i) {
    FbEdgeSegment* const segment = m_edgeSegments[i];
    if (!segment->m_pOverlapSeg) continue;
    FacesBesideOverlap faces;
    // Done also for segments whose status is settled, because the comparison stores the opposing
    // faces. It relies on the links from identifyRedundantEdgeSegments(), and the next check on
    // the statuses from markUnusedEdgeSegments(), so both must have run.
    if (!compareFaces(*this, segment, &faces)) return false;
    if (segment->m_nStatus == FbssCheckOverlap && !decideByFaces(*this, segment, faces)) return false;
  }
  return true;
}
