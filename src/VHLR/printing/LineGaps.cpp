#include "VHLR/printing/LineGaps.h"

#include <cmath>
#include <deque>
#include <utility>

#include "VHLR/bsp/PlanarClipping.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/GContextInfos.h"

// Segments

SegmentOnPage::SegmentOnPage(GStoreLineVhlr const& line)
    : m_p0(line.m_p0), m_p1(line.m_p1), m_t0(line.m_t0), m_t1(line.m_t1) {
  double a = m_p1.y - m_p0.y, b = m_p0.x - m_p1.x;
  double const length = guardedSqrt(a * a + b * b);
  m_isDegenerate = !(length >= DOUBLE_EPS);
  if (m_isDegenerate) {
    m_axis = 0;
    m_normal[0] = 0;
    m_normal[1] = m_p1.x > m_p0.x ? 1 : -1;
    m_offset = -m_normal[1] * m_p0.y;
    return;
  }
  m_axis = std::abs(b) <= std::abs(a) ? 1 : 0;
  if (m_p0[m_axis] > m_p1[m_axis]) {
    std::swap(m_p0, m_p1);
    std::swap(m_t0, m_t1);
    a = -a;
    b = -b;
  }
  m_normal[0] = a / length;
  m_normal[1] = b / length;
  m_offset = -(m_normal[0] * m_p0.x + m_normal[1] * m_p0.y);
}

XYZ SegmentOnPage::getPointAt(double along) const { return m_p0 + getFraction(along) * (m_p1 - m_p0); }

SegmentOnPage SegmentOnPage::getPartBefore(double along) const {
  SegmentOnPage part = *this;
  part.m_p1 = getPointAt(along);
  part.m_t1 = m_t0 + getFraction(along) * (m_t1 - m_t0);
  return part;
}

SegmentOnPage SegmentOnPage::getPartAfter(double along) const {
  SegmentOnPage part = *this;
  part.m_p0 = getPointAt(along);
  part.m_t0 = m_t0 + getFraction(along) * (m_t1 - m_t0);
  return part;
}

// Outlines

HaloOutline makeHaloOutline(XYZ const& a, XYZ const& b, double radius) {
  XYZ along = b - a;
  if (along.unit()) along = XYZ(1, 0, 0);
  XYZ const across(along.y, -along.x, 0);
  HaloOutline outline;
  for (int i = 0; i < 9; ++i) {
    double const angle = i * PI / 8 + PI / 2;
    XYZ const offset = radius * (std::sin(angle) * across + std::cos(angle) * along);
    outline[i] = a + offset;
    outline[i + 9] = b - offset;
  }
  return outline;
}

bool intersectOutlineWithLine(SegmentOnPage const& segment, HaloOutline const& outline, LineGap* gap) {
  constexpr double MIN_GAP = 0.1, MAX_DISTANCE = 0.5;

  std::array<double, std::tuple_size_v<HaloOutline>> distances;
  for (size_t i = 0; i < outline.size(); ++i) distances[i] = segment.getDistance(outline[i]);
  auto const [lowest, highest] = std::minmax_element(distances.begin(), distances.end());
  if (*highest <= -PAGE_EPS || *lowest >= PAGE_EPS) return false;

  *gap = LineGap();
  auto const addCrossing = [&](XYZ const& p) {
    double const along = p[segment.m_axis];
    if (along < gap->m_start) {
      gap->m_start = along;
      gap->m_startZ = p.z;
    }
    if (along > gap->m_end) {
      gap->m_end = along;
      gap->m_endZ = p.z;
    }
  };
  for (size_t i = 0; i < outline.size(); ++i) {
    size_t const next = (i + 1) % outline.size();
    double const d = distances[i], dNext = distances[next];
    if (std::abs(d) < DOUBLE_EPS) addCrossing(outline[i]);
    if ((d < 0 && dNext > 0) || (d > 0 && dNext < 0))
      addCrossing(outline[i] + std::abs(d / (d - dNext)) * (outline[next] - outline[i]));
  }
  return gap->m_end - gap->m_start >= MIN_GAP && segment.getStart() <= gap->m_end + MAX_DISTANCE &&
         gap->m_start - MAX_DISTANCE <= segment.getEnd();
}

// Splitting

namespace {

class GapSplitter {
 public:
  GapSplitter(GStoreLineVhlr const& line, int numRefs, FindGap const& findGap, OwnerArr<GStoreLineVhlr>& pieces)
      : m_line(line),
        m_tolerance(line.m_attr->getViewportAttr().m_xyTolerance),
        m_numRefs(numRefs),
        m_findGap(findGap),
        m_pieces(pieces) {}

  void split() {
    m_pending.push_back({SegmentOnPage(m_line), 0});
    for (; !m_pending.empty(); m_pending.pop_front())
      split(m_pending.front().m_segment, m_pending.front().m_start, 100);
  }

 private:
  struct PendingSegment {
    SegmentOnPage m_segment;
    int m_start;
  };

  // By the references from `start` on. What would go too deep waits.
  void split(SegmentOnPage const& segment, int start, int budget) {
    if (budget < 0) return m_pending.push_back({segment, start});
    for (int i = start; i < m_numRefs; ++i) {
      LineGap gap;
      if (!m_findGap(i, segment, &gap)) continue;
      bool const startsBefore = segment.getStart() < gap.m_start - m_tolerance;
      if (startsBefore && segment.getEnd() <= gap.m_start + m_tolerance) continue;
      if (startsBefore) split(segment.getPartBefore(gap.m_start), i + 1, budget - 1);
      if (segment.getEnd() <= gap.m_end + m_tolerance) return;
      if (segment.getStart() < gap.m_end - m_tolerance)
        return split(segment.getPartAfter(gap.m_end), i + 1, budget - 1);
    }
    m_pieces.append(new GStoreLineVhlr(m_line.m_attr.get(), m_line.m_color, segment.m_p0, segment.m_p1, segment.m_t0,
                                       segment.m_t1, m_line.m_numTransparent));
  }

  GStoreLineVhlr const& m_line;
  double const m_tolerance;
  int const m_numRefs;
  FindGap const& m_findGap;
  OwnerArr<GStoreLineVhlr>& m_pieces;
  std::deque<PendingSegment> m_pending;
};

}

void splitAtGaps(GStoreLineVhlr const& line, int numRefs, FindGap const& findGap, OwnerArr<GStoreLineVhlr>& pieces) {
  GapSplitter(line, numRefs, findGap, pieces).split();
}

// References

GStoreLineRefVhlrBase::GStoreLineRefVhlrBase(GStoreLineVhlr const& line, double margin) : m_line(&line) {
  m_box.addPoint(line.m_p0);
  m_box.addPoint(line.m_p1);
  m_box.addMargin(margin);
}

int GStoreLineRefVhlrBase::overlapCell(GBspTreeCell const& cell) const {
  return segmentReachesCell(cell, m_line->m_p0, m_line->m_p1);
}

bool isLeftAlone(GLineAttrVhlr const& attr) {
  return (attr.m_flags & GLineAttrVhlr::LF_EXCLUDED) || (attr.m_elementAttr->m_flags & GElementAttrVhlr::EF_MARKED);
}

DBView const* getViewOf(GLineAttrVhlr const& attr) {
  GContextElementInfo const* const info = attr.m_elementAttr->m_elementInfo.get();
  return info ? info->dbView : nullptr;
}

GRepHolder getRepOf(GLineAttrVhlr const& attr) {
  GContextElementInfo const* const info = attr.m_elementAttr->m_elementInfo.get();
  return GRepHolder(info ? info->gRep : nullptr);
}
