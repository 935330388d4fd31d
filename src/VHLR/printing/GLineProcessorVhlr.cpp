#include "VHLR/printing/GLineProcessorVhlr.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/LinePostPasses.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/GOutput.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlrUtil";

// Up to which parameters touch.
static constexpr double PARAM_TOL = 1e-9;

GLineProcessorVhlr::GLineProcessorVhlr(GContextVhlr* context) : m_context(context) {
  if (!context) dbgStop("Assertion failed: line %d of %s\n", __LINE__, A_SOURCE);
}

GLineProcessorVhlr::~GLineProcessorVhlr() = default;

void GLineProcessorVhlr::preDrawViewport(SiftLayer, bool supportTransp, bool coincidentLines, bool halloedGaps) {
  m_supportTransp = supportTransp;
  m_coincidentLines = coincidentLines;
  m_halloedGaps = halloedGaps;
}

void GLineProcessorVhlr::postDrawViewport() {
  if (m_chainLines.size() >= 2) {
    if (m_coincidentLines) processInvisibleLines(m_chainLines, m_context);
    if (m_halloedGaps) processHalloedGaps(m_chainLines, m_segmentLines, m_context);
  }
  flushAllLines();
  m_halloedGaps = m_coincidentLines = false;
}

// Pieces that touch and look alike are stored as one line.
void GLineProcessorVhlr::flushLines(OwnerArr<GLineVhlr>& pieces) {
  if (pieces.empty()) return;
  Arr<GLineVhlr const*> sorted;
  sorted.reserve(pieces.size());
  for (int i = 0; i < pieces.size(); ++i) {
    GLineVhlr& piece = *pieces[i];
    if (piece.m_t0 > piece.m_t1) {
      std::swap(piece.m_p0, piece.m_p1);
      std::swap(piece.m_t0, piece.m_t1);
    }
    sorted.append(&piece);
  }
  std::stable_sort(sorted.begin(), sorted.end(), [](GLineVhlr const* a, GLineVhlr const* b) {
    return std::tie(a->m_t0, a->m_t1) < std::tie(b->m_t0, b->m_t1);
  });

  GLineAttrVhlr* const attr = sorted[0]->m_attr.get();
  for (int first = 0, next; first < sorted.size(); first = next) {
    GLineVhlr const *const start = sorted[first], *end = start;
    uint32_t const color = start->m_color & COLOR_MASK;
    for (next = first + 1; next < sorted.size(); ++next) {
      GLineVhlr const* const piece = sorted[next];
      if ((piece->m_color & COLOR_MASK) != color || piece->m_numTransparent != start->m_numTransparent ||
          piece->m_t0 > end->m_t1 + PARAM_TOL)
        break;
      if (piece->m_t1 > end->m_t1) end = piece;
    }
    flushOneLine(attr, color, start->m_p0, end->m_p1, start->m_t0, end->m_t1, start->m_numTransparent);
  }
}

void GLineProcessorVhlr::flushOneLine(GLineAttrVhlr* attr, uint32_t color, double const p0[3], double const p1[3],
                                      double t0, double t1, int numTransparent) {
  Owner<GStoreLineVhlr> line(new GStoreLineVhlr(attr, color, p0, p1, t0, t1, numTransparent));
  (line->isSegmentLine() ? m_segmentLines : m_chainLines).append(std::move(line));
}

void GLineProcessorVhlr::flushAllLines() {
  OwnerArr<GStoreLineVhlr> tintedSegments, tintedChains, segments, chains;
  auto const sortOut = [](OwnerArr<GStoreLineVhlr>& lines, OwnerArr<GStoreLineVhlr>& tinted,
                          OwnerArr<GStoreLineVhlr>& plain) {
    for (int i = 0; i < lines.size(); ++i)
      (lines[i]->m_numTransparent >= 1 ? tinted : plain).append(std::move(lines.slot(i)));
    lines.clear();
    if (tinted.empty()) return;
    std::stable_sort(&tinted.slot(0), &tinted.slot(0) + tinted.size(),
                     [](auto const& a, auto const& b) { return a->m_numTransparent > b->m_numTransparent; });
  };
  sortOut(m_segmentLines, tintedSegments, segments);
  sortOut(m_chainLines, tintedChains, chains);

  drawSegmentLines(tintedSegments);
  drawChainLines(tintedChains);
  drawSegmentLines(segments);
  drawChainLines(chains);
}

void GLineProcessorVhlr::drawSegmentLines(OwnerArr<GStoreLineVhlr>& lines) {
  m_context->preDrawLines();
  Arr<double[3]> points(2);
  for (int i = 0; i < lines.size(); ++i) {
    Owner<GStoreLineVhlr> const line(lines.release(i));
    vecScale(line->m_p0, 1, points[0]);
    vecScale(line->m_p1, 1, points[1]);
    m_context->drawLineOwner(line->m_attr.get(), line->m_color, points, GOutput::g_params);
  }
  m_context->postDrawLines();
}

void GLineProcessorVhlr::drawChainLines(OwnerArr<GStoreLineVhlr>& lines) {
  for (int i = 0; i < lines.size(); ++i) drawOneLine(std::move(lines.slot(i)));
  flushDrawnLines();
}

void GLineProcessorVhlr::drawOneLine(GLineAttrVhlr* attr, uint32_t color, double const p0[3], double const p1[3],
                                     double t0, double t1, int numTransparent) {
  drawOneLine(Owner<GStoreLineVhlr>(new GStoreLineVhlr(attr, color, p0, p1, t0, t1, numTransparent)));
}

static bool isOfOneCurve(GLineAttrVhlr const& a, GLineAttrVhlr const& b) {
  return a.m_entityNumber == b.m_entityNumber && a.m_elementAttr->m_siftFlags == b.m_elementAttr->m_siftFlags;
}

void GLineProcessorVhlr::drawOneLine(Owner<GStoreLineVhlr> line) {
  if (!m_drawnLines.empty() && !isOfOneCurve(*m_drawnLines[m_drawnLines.size() - 1]->m_attr, *line->m_attr))
    flushDrawnLines();
  m_drawnLines.append(std::move(line));
}

void GLineProcessorVhlr::flushDrawnLines() {
  if (m_drawnLines.empty()) return;
  for (int i = 0; i < m_drawnLines.size(); ++i) m_drawnLines[i]->orientByParams();
  std::stable_sort(&m_drawnLines.slot(0), &m_drawnLines.slot(0) + m_drawnLines.size(),
                   [](auto const& a, auto const& b) { return a->m_t0 < b->m_t0; });

  int first = 0;
  for (int i = 1; i < m_drawnLines.size(); ++i) {
    GStoreLineVhlr const &before = *m_drawnLines[i - 1], &line = *m_drawnLines[i];
    if (line.m_color == before.m_color && line.m_attr->m_width == before.m_attr->m_width &&
        before.m_t1 + PARAM_TOL > line.m_t0)
      continue;
    flushDrawnLines(first, i);
    first = i;
  }
  flushDrawnLines(first, m_drawnLines.size());
  m_drawnLines.clear();
}

void GLineProcessorVhlr::flushDrawnLines(int first, int end) {
  m_context->preDrawLines();
  GStoreLineVhlr const& start = *m_drawnLines[first];
  Arr<double[3]> points;
  points.reserve(end - first + 1);
  points.append(start.m_p0);
  for (int i = first; i < end; ++i) points.append(m_drawnLines[i]->m_p1);
  double const params[2] = {start.m_t0, m_drawnLines[end - 1]->m_t1};
  m_context->drawLineOwner(start.m_attr.get(), start.m_color, points, params);
  m_context->postDrawLines();
}
