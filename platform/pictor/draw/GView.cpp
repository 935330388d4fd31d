/*
 * Builds the transforms between model, view and page for parallel and perspective views, and
 * answers questions about scale and extent from them. The eye system must be set before the
 * projection, which combines its matrices with the page matrices. Each direction is kept twice:
 * for the whole page and for the current piece of a layout. A layout comes last, since setting a
 * projection or a page transform makes both alike again.
 */
#include "pictor/draw/GView.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "GView";

static double const RIGHT[3] = {1, 0, 0}, UP[3] = {0, 1, 0}, ORIGIN[3] = {0, 0, 0};
static Trf const IDENTITY;

static Trf4 makeTrf4(double const (&rows)[4][4]) {
  Trf4 trf;
  std::copy_n(&rows[0][0], 16, &trf.m[0][0]);
  return trf;
}

GView::GView() { setEyeSystem(RIGHT, UP, ORIGIN); }

// Page coordinates are the view's times s plus the page origin; s must not be zero. With s = 2 and
// a page origin of (10, 0), x = 3 goes to 16, and back to 16 / 2 - 5 = 3.
GView GView::makeParallel(double const right[3], double const up[3], double const origin[3], double s,
                          double const pageOrigin[2]) {
  double const x = pageOrigin[0], y = pageOrigin[1];
  GView view;
  view.m_lengthScale = view.m_focalScale = s;
  view.setEyeSystem(right, up, origin);
  view.setProjection(makeTrf4({{s, 0, 0, x}, {0, s, 0, y}, {0, 0, s, 0}, {0, 0, 0, 1}}),
                     makeTrf4({{1 / s, 0, 0, -x / s}, {0, 1 / s, 0, -y / s}, {0, 0, 1 / s, 0}, {0, 0, 0, 1}}));
  return view;
}

GView GView::makePerspective(double const eye[3], double const right[3], double const up[3], double f, double nearDist,
                             double farDist, double const pageCentre[2]) {
  double const x = pageCentre[0], y = pageCentre[1];
  // The depth term keeps both limits in place: with nearDist 1 and farDist 3, z = -1 gives (-4 +
  // 3) / 1 = -1 and z = -3 gives (-12 + 3) / 3 = -3. What lies in front of the eye has negative z,
  // as the view direction points back to the viewer.
  double const sum = nearDist + farDist, product = nearDist * farDist, g = product / f;
  GView view;
  view.m_method = ProjectionPerspective;
  // This is the scale at the middle distance: f = 4 with limits 1 and 3 gives 2, which is f /
  // m_midDist.
  view.m_lengthScale = 2 * f / sum;
  view.m_focalScale = f;
  view.m_midDist = sum / 2;
  view.setEyeSystem(right, up, eye);
  view.m_boundedSpace.setBoundOffset(2, 0, -nearDist, /*activate=*/true);
  view.m_boundedSpace.setBoundOffset(2, 1, -farDist, /*activate=*/true);
  view.setProjection(makeTrf4({{f, 0, -x, 0}, {0, f, -y, 0}, {0, 0, sum, product}, {0, 0, -1, 0}}),
                     makeTrf4({{g, 0, 0, -x * g}, {0, g, 0, -y * g}, {0, 0, 0, -product}, {0, 0, 1, sum}}));
  return view;
}

void GView::setEyeSystem(double const right[3], double const up[3], double const origin[3]) {
  vecCross(right, up, m_viewDir);
  m_eyePoint = origin;
  m_viewToModel = Trf(right, up, m_viewDir, origin);
  // The axes are unit vectors at right angles: they are the rows of the inverse.
  double const* const axes[3] = {right, up, m_viewDir};
  m_boundedSpace.setOrig(origin);
  for (int i = 0; i < 3; ++i) {
    std::copy_n(axes[i], 3, m_modelToView.m[i]);
    // Chosen so that the origin itself goes to zero in view space.
    m_modelToView.t[i] = -vecDot(axes[i], origin);
    m_boundedSpace.setBasis(i, axes[i]);
  }
}

void GView::setProjection(Trf4 const& viewToPage, Trf4 const& pageToView) {
  m_pageToView = pageToView;
  Trf4::concatTrf(viewToPage, Trf4(m_modelToView), &m_localToPage);
  Trf4::concatTrf(Trf4(m_viewToModel), pageToView, &m_pageToLocal);
  // pageToView is the inverse but for a factor. Callers read lengths from the fourth row, which wants the inverse itself.
  Trf4 product;
  // For a perspective view the product is nearDist * farDist on the diagonal, 3 for limits 1 and
  // 3; for a parallel one it is 1. The last entry is therefore the factor to divide by.
  Trf4::concatTrf(viewToPage, pageToView, &product);
  for (auto& row : m_pageToLocal.m)
    for (double& entry : row) entry /= product.m[3][3];
  m_localToWhole = m_localToPage;
  m_wholeToLocal = m_pageToLocal;
}

// The transform must be invertible. It counts for the whole page, so an earlier shift to a piece
// no longer applies.
void GView::setLocalToPage(Trf4 const& trf) {
  Trf4 inverse = trf;
  A_REQUIRE(inverse.invert() == ERR_SUCCESS);
  m_localToPage = m_localToWhole = trf;
  m_pageToLocal = m_wholeToLocal = inverse;
  Trf4::concatTrf(Trf4(m_modelToView), inverse, &m_pageToView);
}

void GView::setLayout(ViewLayout const& layout, int pieceIndex) {
  A_REQUIRE(pieceIndex < layout.numParts());
  m_layout = layout;
  m_pieceIndex = pieceIndex;
  m_pieceTrf = Trf();
  // A negative index selects no piece, and the shift stays zero.
  if (pieceIndex >= 0) std::copy_n(layout.m_parts[pieceIndex].shift, 2, m_pieceTrf.t);
  Trf back = m_pieceTrf;
  vecScale(back.t, -1, back.t);
  // Starts from the matrices of the whole page, so repeated calls replace the shift instead of
  // adding to it.
  Trf4::concatTrf(Trf4(m_pieceTrf), m_localToWhole, &m_localToPage);
  Trf4::concatTrf(m_wholeToLocal, Trf4(back), &m_pageToLocal);
  Trf4::concatTrf(Trf4(m_modelToView), m_pageToLocal, &m_pageToView);
}

void GView::getRightDir(double out[3]) const { std::copy_n(RIGHT, 3, out); }
void GView::getUpDir(double out[3]) const { std::copy_n(UP, 3, out); }
Trf const& GView::getPageToProjTrf() const { return IDENTITY; }
Trf const& GView::getModelTrf() const { return IDENTITY; }

// Converts two page units to a model length: 0.5 at a parallel scale of 4. In perspective it grows
// with the distance along the view direction, so f = 4 and a distance of 6 give 3; without a point
// the middle distance is used.
double GView::getLocalPickEpsPerspective(double const* pnt) const {
  if (m_method != ProjectionPerspective) return 2 / m_lengthScale;
  double const dist = pnt ? std::fabs(vecDot(XYZ(pnt) - m_eyePoint, m_viewDir)) : m_midDist;
  return 2 * dist / m_focalScale;
}

// Uses the transform of the whole page, so the shift of a piece has no effect. The result is
// gathered in a local box, which lets both arguments be the same outline; an empty input adds no
// corners.
void GView::transformOutlineFromGlobalToProjFast(Outline const& in, Outline& out) const {
  Outline box;
  for (int i = 0; i < 8 && !in.isEmpty(); ++i) {
    XYZ corner = in.getCorner(i);
    m_localToWhole.transformPoint(corner, corner);
    box.addPoint(corner);
  }
  out = box;
}
