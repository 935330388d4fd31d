#include "VHLR/shared/SplitAtRelativeParam.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GPolyLine.h"

static char const A_SOURCE[] = "VhlrUtil";

template <class Node>
static void replaceByParts(Node* node, GGroup* group, Owner<Node> parts[2], Node** first, Node** second) {
  if (first) *first = parts[0].get();
  if (second) *second = parts[1].get();
  Owner<Node> const old(node);
  if (group) (void)group->detachSubNode(node);
  for (int i : {0, 1}) {
    // Without a group the parts are the caller's.
    Node* const part = parts[i].release();
    if (group) group->attachSubNode(part);
  }
}

Err splitGCurveAtRelativeParam(GCurve* curve, double r, GGroup* group, GCurve** first, GCurve** second) {
  A_REQUIRE(curve, ERR_BAD_ARGUMENTS);
  double range[2] = {0, 1};
  if (curve->isBound())
    curve->getEndParams(range);
  else if (curve->getGeomParamRange(range)) {
    A_WARN(8, "Invalid unbounded GCurve in VHLR.");
    range[0] = 0, range[1] = 1;
  }
  double const middle = (1 - r) * range[0] + r * range[1];
  Owner<GCurve> parts[2];
  for (int i : {0, 1}) {
    parts[i] = curve->copy();
    parts[i]->assignGInfo(*curve);
    parts[i]->boundCurve(i == 0 ? range[0] : middle, i == 0 ? middle : range[1]);
  }
  replaceByParts(curve, group, parts, first, second);
  return ERR_SUCCESS;
}

Err splitGPolyLineAtRelativeParam(GPolyLine* polyline, double r, GGroup* group, GPolyLine** first, GPolyLine** second) {
  A_REQUIRE(polyline && r < 1, ERR_BAD_ARGUMENTS);
  Arr<double[3]> const& pnts = polyline->getCoords();
  double const place = (pnts.size() - 1) * r;
  int const corner = int(place);
  double middle[3];
  vecLinCom(1 - (place - corner), pnts[corner], place - corner, pnts[corner + 1], middle);

  Arr<double[3]> coords[2];
  for (int i = 0; i <= corner; ++i) coords[0].append(pnts[i]);
  coords[0].append(middle);
  coords[1].append(middle);
  for (int i = corner + 1; i < pnts.size(); ++i) coords[1].append(pnts[i]);
  Owner<GPolyLine> parts[2];
  for (int i : {0, 1}) {
    parts[i].reset(new GPolyLine);
    parts[i]->assignGInfo(*polyline);
    parts[i]->setCoord(coords[i]);
  }
  replaceByParts(polyline, group, parts, first, second);
  return ERR_SUCCESS;
}
