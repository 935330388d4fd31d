// Gaps that are cut into visible lines on the page, and the trees in which the lines that cut them are found.
#pragma once

#include <array>
#include <functional>

#include "VHLR/bsp/GBspTree.h"
#include "VHLR/printing/GStoreLineVhlr.h"

class GRepHolder;

// Part of a line, with the equation of the whole: it runs up the axis along which the line is longer.
class SegmentOnPage {
 public:
  XYZ m_p0, m_p1;
  double m_t0, m_t1;
  int m_axis;
  bool m_isDegenerate;  // without a length on the page: it cuts nothing, and can't be cut

  explicit SegmentOnPage(GStoreLineVhlr const& line);

  double getStart() const { return m_p0[m_axis]; }
  double getEnd() const { return m_p1[m_axis]; }
  XYZ getPointAt(double along) const;  // on the line, also beyond the ends
  SegmentOnPage getPartBefore(double along) const;
  SegmentOnPage getPartAfter(double along) const;
  double getDistance(double const p[3]) const { return m_normal[0] * p[0] + m_normal[1] * p[1] + m_offset; }

 private:
  double getFraction(double along) const { return (along - getStart()) / (getEnd() - getStart()); }

  double m_normal[2], m_offset;
};

// Round a segment with half circles at its ends; thinner where the segment is steep in depth.
using HaloOutline = std::array<XYZ, 18>;
HaloOutline makeHaloOutline(XYZ const& a, XYZ const& b, double radius);

// Where an outline crosses a segment's line, along its axis, with the depths of the outline there.
struct LineGap {
  double m_start = UNSET_DOUBLE, m_end = -UNSET_DOUBLE;
  double m_startZ = 0, m_endZ = 0;
};
// False when the gap is next to nothing, or lies beside the segment.
bool intersectOutlineWithLine(SegmentOnPage const& segment, HaloOutline const& outline, LineGap* gap);

// Whether reference i leaves a gap in the segment, and where.
using FindGap = std::function<bool(int i, SegmentOnPage const& segment, LineGap* gap)>;
// Appends what is left of the line between the gaps of all references; rests up to the planar tolerance go.
void splitAtGaps(GStoreLineVhlr const& line, int numRefs, FindGap const& findGap, OwnerArr<GStoreLineVhlr>& pieces);

// A line in a tree; the box has a margin around it.
class GStoreLineRefVhlrBase : public GBspTreeFlatObj {
 public:
  GStoreLineVhlr const* const m_line;  // not owned
  bool m_isVisited = false;            // by the current query

  GStoreLineRefVhlrBase(GStoreLineVhlr const& line, double margin);

  int overlapCell(GBspTreeCell const& cell) const override;
};

// Over the boxes of all references.
template <class Ref>
Owner<GBspTree> makeLineTree(OwnerArr<Ref> const& refs) {
  Outline box;
  for (int i = 0; i < refs.size(); ++i) {
    box.addPoint(XYZ(refs[i]->getMinX(), refs[i]->getMinY(), 0));
    box.addPoint(XYZ(refs[i]->getMaxX(), refs[i]->getMaxY(), 0));
  }
  Owner<GBspTree> tree(
      new GBspTree(box, /*maxDepth=*/16, /*objectsPerLeaf=*/48, /*minCellSize=*/1, /*epsilon=*/float(PAGE_EPS)));
  for (int i = 0; i < refs.size(); ++i) tree->insert(refs[i]);
  return tree;
}

// Both passes leave such lines alone.
bool isLeftAlone(GLineAttrVhlr const& attr);

// What the host is asked about.
DBView const* getViewOf(GLineAttrVhlr const& attr);
GRepHolder getRepOf(GLineAttrVhlr const& attr);
