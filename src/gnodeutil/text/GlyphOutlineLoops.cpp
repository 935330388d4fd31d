#include "gnodeutil/text/GlyphOutlineLoops.h"

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/text/StraightenLoop.h"

static char const A_SOURCE[] = "TextOutline";

namespace {

constexpr int MAX_HALVINGS = 3;  // of a curved segment

class ContourConverter {
 public:
  ContourConverter(UV const& origin, double scale, double eps) : m_origin(origin), m_scale(scale), m_eps(eps) {}

  Arr<UV> convert(GlyphContour const& contour) {
    UV const start = place(contour.start);
    m_loop.append(start);
    m_previous = start;
    for (GlyphCurve const& curve : contour.curves) {
      if (curve.type == 1)
        addLines(curve.pnts);
      else
        addSpline(curve.pnts);
    }
    appendUnlessNear(m_previous, start);
    if (m_loop.size() < 3) {
      dbgPrintf("Invalid loop in the glyph\n");
      return {};
    }
    straightenAndCloseLoop(m_loop);
    return std::move(m_loop);
  }

 private:
  UV place(double const* p) const { return UV(p) * m_scale + m_origin; }

  // The distance counts from the end of the segment before, even if that end was left out.
  void appendUnlessNear(UV const& previous, UV const& pnt) {
    if (vecDist2d(previous, pnt) > m_eps) m_loop.append(pnt);
  }

  void addLines(Arr<double[2]> const& pnts) {
    for (auto const& p : pnts) {
      UV const pnt = place(p);
      appendUnlessNear(m_previous, pnt);
      m_previous = pnt;
    }
  }

  // Between two control points the curve passes through their midpoint.
  void addSpline(Arr<double[2]> const& pnts) {
    for (int k = 0; k + 1 < pnts.size(); ++k) {
      UV const control = place(pnts[k]), next = place(pnts[k + 1]);
      UV const end = k + 2 == pnts.size() ? next : (control + next) * 0.5;
      flattenQuadraticSegment(m_previous, control, end, 0);
      m_previous = end;
    }
  }

  void flattenQuadraticSegment(UV const& a, UV const& b, UV const& c, int numHalvings) {
    UV const ab = (a + b) * 0.5, bc = (b + c) * 0.5, middle = (ab + bc) * 0.5;
    if (numHalvings == MAX_HALVINGS || isNearChord(a, c, middle)) return appendUnlessNear(a, c);
    flattenQuadraticSegment(a, ab, middle, numHalvings + 1);
    flattenQuadraticSegment(middle, bc, c, numHalvings + 1);
  }

  bool isNearChord(UV const& a, UV const& c, UV const& pnt) const {
    UV direction;
    if (vecUnit2d(c - a, direction)) return true;  // to and fro
    return std::fabs(vecCross2d(direction, pnt - a)) <= m_eps;
  }

  UV const m_origin;
  double const m_scale, m_eps;
  Arr<UV> m_loop;
  UV m_previous;
};

GlyphLoops getGlyphOutlineLoops(TextLayoutContext& context, uint32_t glyph, int offsetX, int offsetY) {
  GlyphLoops loops;
  if (!context.font) return loops;
  GlyphOutline& outline = context.outline;
  if (!context.font->getGlyphOutline(glyph, outline)) return A_FAIL(loops, 8, "Cannot get glyph outline");

  double const scale = context.scale;
  UV const origin(context.penX + offsetX * scale, context.penY - offsetY * scale);
  for (GlyphContour const& contour : outline.contours) {
    Arr<UV> loop = ContourConverter(origin, scale, context.eps).convert(contour);
    if (!loop.empty()) loops.append(std::move(loop));
  }
  context.movePenTo(context.penX + outline.cellIncX * scale, context.penY + outline.cellIncY * scale);
  return loops;
}

}

GlyphLoops getCharacterLoops(TextLayoutContext& context, char32_t character) {
  uint32_t const glyph = context.font ? context.font->getGlyphIndex(character) : 0;
  return getGlyphOutlineLoops(context, glyph, 0, 0);
}

GlyphLoops getShapedGlyphLoops(TextLayoutContext& context, ShapedGlyph const& glyph) {
  return getGlyphOutlineLoops(context, glyph.glyph, glyph.du, glyph.dv);
}
