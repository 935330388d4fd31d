#include "gnodeutil/views/GViewUtil.h"

#include "VHLR/clipping/GNodeClipper.h"
#include "VHLR/shared/DisplayCoordinates.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GView.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "GViewUtil";

double GViewUtil::convertPixelSizeIntoPhisical(GView const* view, int numPixels) {
  constexpr double MILLIMETRES_PER_FOOT = 304.8;
  return view ? numPixels * view->getScale() / MILLIMETRES_PER_FOOT : 0;
}

// --- Tolerances

// False for nodes without ends.
static bool evaluateEnd(GNode const* node, int end, double* pnt) {
  if (!node) return false;
  if (node->isKindOf(GCurve::s_GetARunTimeClass())) {
    static_cast<GCurve const*>(node)->evaluate(/*normalized=*/true, end, pnt);
    return true;
  }
  return node->isKindOf(Edge::s_GetARunTimeClass()) &&
         !static_cast<Edge const*>(node)->evalxyz(end, pnt, nullptr, nullptr);
}

double GViewUtil::getLocalPickEpsForGNode(GView const* view, GNode const* node, int end) {
  if (view->getProjectionMethod() != ProjectionPerspective) return 2.0 / view->getScale() / view->getZoom();
  double const atMiddle = view->getLocalPickEpsPerspective(nullptr);
  double smallest = UNSET_DOUBLE;
  for (int const i : {0, 1}) {
    double pnt[3];
    if (end == 1 - i || !evaluateEnd(node, i, pnt)) continue;
    double const eps = view->getLocalPickEpsPerspective(pnt);
    if (eps > atMiddle && eps < smallest) smallest = eps;
  }
  return smallest < UNSET_DOUBLE ? smallest : atMiddle;
}

// --- Curves

// Pairs of a point and a normal that points inwards.
static Arr<double[3]> makeDisplayRectPlanes(double const (&rect)[4]) {
  auto const [xMin, yMin, xMax, yMax] = rect;
  Arr<double[3]> planes;
  for (XYZ const& v : {XYZ(xMin, yMin, 0), XYZ(1, 0, 0), XYZ(xMin, yMax, 0), XYZ(0, -1, 0), XYZ(xMax, yMax, 0),
                       XYZ(-1, 0, 0), XYZ(xMax, yMin, 0), XYZ(0, 1, 0)})
    planes.append(v);
  return planes;
}

// What is seen at one place of the display lies on a line through the eye, so the planes must contain the eye.
static void transformPlaneFromPerspective(GView const& view, double* pnt, double* normal) {
  double const(&toDisplay)[4][4] = view.getLocalToPage().m;
  double const offset = vecDot(pnt, normal);
  XYZ inModel;
  for (int i = 0; i < 3; ++i) {
    for (int row = 0; row < 3; ++row) inModel[i] += normal[row] * toDisplay[row][i];
    inModel[i] -= offset * toDisplay[3][i];
  }
  std::copy_n(&inModel.x, 3, normal);
  view.getPageToLocal().transformPoint(pnt, pnt);
}

static void transformDisplayPlanesToModel(GView const& view, Arr<double[3]>& planes) {
  Trf4 const& toModel = view.getPageToLocal();
  double const(&weights)[4] = toModel.m[3];
  bool const isPerspective = view.getProjectionMethod() == ProjectionPerspective;
  if (!isPerspective && (weights[0] != 0 || weights[1] != 0 || weights[2] != 0 || weights[3] != 1))
    A_WARN(8, "Nonsense attempt to perform perspective transform of vector.");
  for (int i = 0; i < planes.size(); i += 2) {
    double *pnt = planes[i], *normal = planes[i + 1];
    if (isPerspective) {
      transformPlaneFromPerspective(view, pnt, normal);
    } else {
      displayToModel(view, pnt, pnt);
      toModel.transformVector(normal, normal);
    }
    (void)vecUnit(normal);
  }
}

// What the planes leave of a curve: all of it, its first piece, or null.
static Owner<GCurve> clipCurve(GCurve const& curve, Arr<double[3]> const& planes) {
  Owner<GCurve> copy = curve.copy();
  Arr<GNode*> nodes;
  NodeClipStatus const status = GNodeClipper(planes).clipGNode(copy.get(), &nodes);
  if (status == NodeClipInside) return copy;
  OwnerArr<GNode> pieces;
  for (GNode* const node : nodes) pieces.append(node);
  if (status == NodeClipOutside || pieces.empty() || !pieces[0] || !pieces[0]->isKindOf(GCurve::s_GetARunTimeClass()))
    return nullptr;
  return Owner<GCurve>(static_cast<GCurve*>(pieces.release(0)));
}

bool GViewUtil::getVisibleCurveSeg(GView const* view, GCurve const* curve, Owner<GCurve>& visible, bool wholeDisplay) {
  if (!curve || !(curve->isKindOf(GLine::s_GetARunTimeClass()) || curve->isKindOf(GArc::s_GetARunTimeClass())))
    return false;
  GViewDisplayData const* const display = view->getDisplayData();
  A_REQUIRE(display && display->hasWhole, false);
  for (int i = 0; i < (wholeDisplay ? 1 : display->regions.size()); ++i) {
    Arr<double[3]> planes = makeDisplayRectPlanes(wholeDisplay ? display->whole : display->regions[i]);
    transformDisplayPlanesToModel(*view, planes);
    if (Owner<GCurve> piece = clipCurve(*curve, planes)) {
      visible = std::move(piece);
      return true;
    }
  }
  visible = curve->copy();
  return true;
}

// --- Points

static Outline getBoxOnDisplay(GView const& view, Outline box) {
  Outline onDisplay;
  if (box.isEmpty()) return onDisplay;
  box.transform(view.getModelTrf());
  view.transformOutlineFromGlobalToProjFast(box, box);
  for (double const* corner : {box.m_min, box.m_max}) {
    double pnt[3];
    moveWholeToDisplay(view, corner, pnt);
    onDisplay.addPoint(pnt);
  }
  return onDisplay;
}

bool GViewUtil::getVisibleModelPoint(GView const* view, Outline const& modelBox, double* pnt) {
  GViewDisplayData const* const display = view->getDisplayData();
  A_REQUIRE(display && display->hasWhole, false);
  Outline const box = getBoxOnDisplay(*view, modelBox);
  XYZ const centre = 0.5 * (modelBox.getMinimumPoint() + modelBox.getMaximumPoint());
  double nearest = UNSET_DOUBLE;
  for (auto const& [xMin, yMin, xMax, yMax] : display->regions) {
    Outline shown(XYZ(xMin, yMin, 0), XYZ(xMax, yMax, 0));
    if (!shown.setToIntersection(box, /*dims=*/2, -DOUBLE_EPS)) continue;
    XYZ candidate = 0.5 * (shown.getMinimumPoint() + shown.getMaximumPoint());
    displayToModel(*view, candidate, candidate);
    double const dist = vecDist(candidate, centre);
    if (!(dist < nearest)) continue;
    nearest = dist;
    std::copy_n(&candidate.x, 3, pnt);
  }
  return nearest < UNSET_DOUBLE;
}

bool GViewUtil::isModelPointInsideDisplay(GView const* view, double const* pnt) {
  GViewDisplayData const* const display = view->getDisplayData();
  A_REQUIRE(display && display->hasWhole, false);
  double onDisplay[3];
  modelToDisplay(*view, pnt, onDisplay);
  auto const& [xMin, yMin, xMax, yMax] = display->whole;
  return xMin <= onDisplay[0] && onDisplay[0] <= xMax && yMin <= onDisplay[1] && onDisplay[1] <= yMax;
}
