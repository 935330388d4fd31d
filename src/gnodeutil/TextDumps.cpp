/*
 * Writes curves, intervals on curves, vectors and sets as short text into a dump context. The
 * curve functions first write the kind of curve, then parameters and points, all points going
 * through dumpVec2S. An interval is checked for its direction, then for its place on the curve,
 * before its ends are marked within the curve.
 */
#include "gnodeutil/TextDumps.h"

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

void dumpVec2S(ADumpContext& context, double const* vec, char const* before, char const* after) {
  if (before) context.printf("%s", before);
  if (vec) context.printf("<%.2f %.2f %.2f>", vec[0], vec[1], vec[2]);
  if (after) context.printf("%s", after);
}

static void dumpKind(ADumpContext& context, GCurve const& curve) {
  struct {
    ARuntimeClass const* kind;
    char const* name;
  } const kinds[] = {{GArc::s_GetARunTimeClass(), "GArc"},
                     {GEllipse::s_GetARunTimeClass(), "GEllipse"},
                     {GHermiteSpline::s_GetARunTimeClass(), "GHermiteSpline"},
                     {GLine::s_GetARunTimeClass(), "GLine"},
                     {GNurbSpline::s_GetARunTimeClass(), "GNurbSpline"}};
  // The first match in the table gives the name, and a curve that matches none is still described
  // as unknown.
  for (auto const& [kind, name] : kinds)
    if (curve.isKindOf(kind)) return context.printf("%s", name);
  context.printf("Unknown curve");
}

static XYZ getPoint(GCurve const& curve, double t) {
  XYZ pnt;
  curve.evaluate(/*normalized=*/false, t, pnt);
  return pnt;
}

void dumpGCurveEnds(ADumpContext& context, GCurve const* curve) {
  if (!curve) return;
  dumpKind(context, *curve);
  // An unbound curve has no ends to ask for, so it must leave here.
  if (!curve->isBound()) return context.printf(" unbound.\n");
  XYZ start, end;
  curve->getEnds(start, end);
  context.printf(" params=<%7.3f %7.3f>, pnts ", curve->getEndParam(0), curve->getEndParam(1));
  dumpVec2S(context, start, " ", "-");
  dumpVec2S(context, end, nullptr, "\n");
}

// The double brackets stand around the interval, the pointed ones around the curve.
static void dumpIntervalWithinCurve(ADumpContext& context, GCurve const& curve, double t0, double t1) {
  double const start = curve.getEndParam(0), end = curve.getEndParam(1);
  // An end within the tolerance of the curve's end counts as lying on it and is written as the
  // curve's own parameter. On a curve from 0 to 10, the interval 2 to 10 reads <0.0000 [[2.0000,
  // 10.0000]]>.
  bool const atStart = t0<start + DOUBLE_EPS, atEnd = t1> end - DOUBLE_EPS;
  if (atStart)
    context.printf(" - <[[%.4f, ", start);
  else
    context.printf(" - <%.4f [[%.4f, ", start, t0);
  if (atEnd)
    context.printf(" %.4f]]>", end);
  else
    context.printf(" %.4f]] %.4f>", t1, end);

  XYZ startPnt, endPnt;
  curve.getEnds(startPnt, endPnt);
  if (!atStart && !atEnd) {
    dumpVec2S(context, startPnt, ", ", "-");
    return dumpVec2S(context, endPnt, nullptr, "\n");
  }
  // From here on the interval reaches at least one end of the curve, so at most one point inside
  // the curve is added.
  dumpVec2S(context, startPnt, ", [", "-");
  if (!atStart) dumpVec2S(context, getPoint(curve, t0), "-", "-");
  if (!atEnd) dumpVec2S(context, getPoint(curve, t1), "-", "-");
  dumpVec2S(context, endPnt, "[", "]\n");
}

void dumpGCurveIntervalEnds(ADumpContext& context, GCurve const* curve, double t0, double t1) {
  if (!curve) return;
  dumpKind(context, *curve);
  double const start = curve->getEndParam(0), end = curve->getEndParam(1);
  // Catches reversed intervals and those shorter than the tolerance, before any point is
  // evaluated.
  if (t0 + DOUBLE_EPS > t1) {
    if (curve->isBound())
      context.printf(" - bounded=<%.4f, %.4f>, ", start, end);
    else
      context.printf(" - unbounded, ");
    return context.printf("   zero or flipped interval=<%.4f %.4f>!!!!!!!\n", t0, t1);
  }
  // Without bounds there is nothing to compare the interval with, so its own two points are all
  // that is written.
  if (!curve->isBound()) {
    context.printf(" - interval=<%.4f %.4f>, points=", t0, t1);
    dumpVec2S(context, getPoint(*curve, t0), nullptr, "-");
    return dumpVec2S(context, getPoint(*curve, t1), nullptr, "\n");
  }
  // This must come before the call below, which would pull an interval that sticks out back to the
  // curve's end: 0 to 12 on a curve from 0 to 10 would read as 0 to 10.
  if (t0 < start - DOUBLE_EPS || t1 > end + DOUBLE_EPS)
    return context.printf(" - bounded=<%.4f, %.4f>, interval=<%.4f %.4f> is MISPLACED!!!!!!", start, end, t0, t1);
  dumpIntervalWithinCurve(context, *curve, t0, t1);
}

void dumpElemIdSet(ADumpContext& context, crs::Set<ElementId> const& ids) {
  constexpr int IDS_PER_LINE = 5;
  if (ids.empty()) return context.printf("set is empty\n");
  context.printf("set with %d elems :", static_cast<int>(ids.size()));
  int i = 0;
  for (ElementId const id : ids) {
    // Breaks the line before the entries 0, 5, 10 and so on, so 7 ids make a line of five and a
    // line of two.
    if (i % IDS_PER_LINE == 0) context.printf("\n   ");
    context.printf("%d)=%d,", i++, id.m_id);
  }
  context.printf("\n");
}

void dumpIntSet(ADumpContext& context, crs::Set<int> const& set, AString const& label, Arr<int> const* values) {
  if (set.empty()) return context.printf("%s empty\n", label.c_str());
  context.printf("%s with %d elems :", label.c_str(), static_cast<int>(set.size()));
  for (int const element : set) {
    // An element is used as an index just when it fits the array. With the values 7, 8, 9, element
    // 2 is written as 2)=9 and element 5 as a bare 5.
    if (values && element >= 0 && element < values->size())
      context.printf(" %d)=%d,", element, (*values)[element]);
    else
      context.printf(" %d,", element);
  }
  context.printf("\n");
}
