// Face sets as lines, to be shown without building anything.
#include <utility>
#include <vector>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/FacePreparation.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GGroup.h"

static char const A_SOURCE[] = "TessShapeUtils";

namespace {

using Loops = std::vector<Arr<XYZ> const*>;

// Those that have a side at all.
Loops getLoopsWithSides(Arr<TessFaceDesc> const& faceSet) {
  // The result points into the face set, which must stay alive and unchanged while the loops are
  // used.
  Loops loops;
  for (TessFaceDesc const& face : faceSet) {
    if (face.getBoundary().empty()) A_WARN(8, "Face without loops was encountered");
    for (Arr<XYZ> const& loop : face.getBoundary()) {
      if (loop.size() < 3) A_WARN(8, "Loop with too few points was encountered");
      // Two points draw a warning but are kept: they give a side there and a side back.
      if (loop.size() >= 2) loops.push_back(&loop);
    }
  }
  return loops;
}

// Numbers its lines from 1 on.
class LineList {
 public:
  void add(XYZ const& from, XYZ const& to) { m_lines.append(new GLine(true, from, to, m_lines.size() + 1)); }
  bool isEmpty() const { return m_lines.empty(); }
  void moveTo(GGroup& group) { group.attachSubNodes(m_lines); }

 private:
  OwnerArr<GNode> m_lines;
};

// A side exactly as long as the tolerance is kept; a shorter one is reported and left out, without
// failing the wireframe.
bool isLongEnough(XYZ const& from, XYZ const& to) {
  if (vecDist(from, to) >= TessEpsCntrl().getShortCurveTol()) return true;
  return A_FAIL(false, 8, "Too short edge is encountered");
}

void addAllSides(Loops const& loops, LineList& lines) {
  for (Arr<XYZ> const* const loop : loops) {
    for (int k = 0; k < loop->size(); ++k) {
      // The remainder closes the loop: with four points, side 3 runs from point 3 back to point 0.
      XYZ const &from = (*loop)[k], &to = (*loop)[(k + 1) % loop->size()];
      if (isLongEnough(from, to)) lines.add(from, to);
    }
  }
}

// Points of all loops that coincide, replaced by their average.
class MergedPoints {
 public:
  // Strings the points of all loops together, so a point's number is its position in that list.
  // Whoever asks for a group or a place later must count through the same loops in the same order.
  // After a failure the tables are not filled and must not be asked.
  Err build(Loops const& loops) {
    Arr<XYZ> points;
    for (Arr<XYZ> const* const loop : loops) points.appendAll(*loop);
    Arr<Arr<int>> groups;
    double const tol = TessEpsCntrl().getVertexEps();
    if (Err const err = findDuplicate3DPoints(points, &groups, tol)) return err;

    // Points that coincide with no other stay at NO_GROUP, and getPlace gives them back where they
    // were.
    m_groupOfPoint.assign(points.size(), NO_GROUP);
    m_averages.resize(groups.size());
    for (int g = groups.size(); g-- > 0;) {
      for (int const i : groups[g]) m_groupOfPoint[i] = g;
      m_averages[g] = getAverageOfGroup(points, groups[g], tol);
    }
    return ERR_SUCCESS;
  }

  static constexpr int NO_GROUP = -1;
  // Points are numbered through all loops.
  int getGroup(int number) const { return m_groupOfPoint[number]; }
  XYZ const& getPlace(int number, XYZ const& pnt) const {
    int const group = m_groupOfPoint[number];
    return group == NO_GROUP ? pnt : m_averages[group];
  }

 private:
  std::vector<int> m_groupOfPoint;
  std::vector<XYZ> m_averages;
};

// Draws a side once, however many loops run along it. The number of a point is the loop's offset
// plus its index: after a first loop of four points, point 1 of the second loop has number 5.
void addSharedSides(Loops const& loops, MergedPoints const& merged, LineList& lines) {
  crs::Set<std::pair<int, int>> drawn;
  int first = 0;
  for (Arr<XYZ> const* const loop : loops) {
    int const count = loop->size();
    for (int k = 0; k < count; ++k) {
      int const next = (k + 1) % count;
      XYZ const &from = (*loop)[k], &to = (*loop)[next];
      // The length is measured between the original points, not between the averages that are
      // drawn.
      if (!isLongEnough(from, to)) continue;
      int const a = merged.getGroup(first + k), b = merged.getGroup(first + next);
      bool const isShareable = a != MergedPoints::NO_GROUP && b != MergedPoints::NO_GROUP;
      // Ordering the two groups makes the direction irrelevant: a side from group 5 to group 2 and
      // one from 2 to 5 both become (2, 5), and the second is skipped. A side with an ungrouped
      // end has no such key and is drawn in any case.
      if (isShareable && !drawn.insert(std::minmax(a, b)).second) continue;
      lines.add(merged.getPlace(first + k, from), merged.getPlace(first + next, to));
    }
    // Counts skipped sides' points too, or the numbers would no longer match those in
    // MergedPoints.
    first += count;
  }
}

}

Err TessShapeFactory::constructWireFrameForFaceSet(Arr<TessFaceDesc> const& faceSet, Owner<GGroup>& wireFrame,
                                                   bool withSharedEdges) {
  // Made before the check, so that the caller holds an empty group even when this fails.
  wireFrame.reset(new GGroup);
  if (faceSet.empty()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments - an empty face set");
  Loops const loops = getLoopsWithSides(faceSet);
  LineList lines;
  MergedPoints merged;
  // The points are merged only when shared edges are wanted. If that fails, the sides are drawn
  // loop by loop instead of giving up.
  if (withSharedEdges && merged.build(loops)) {
    A_WARN(8, "Was not able to find duplicate points - switching to '' mode");
    withSharedEdges = false;
  }
  if (withSharedEdges) {
    addSharedSides(loops, merged, lines);
  } else {
    addAllSides(loops, lines);
    if (lines.isEmpty())
      return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Did not find any edges to build - abused by bad arguments");
  }
  lines.moveTo(*wireFrame);
  return ERR_SUCCESS;
}
