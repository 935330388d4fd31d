// From the model to the page and back.
#include <cmath>

#include "VHLR/printing/GContextVhlr.h"
#include "pictor/draw/GView.h"

// In a view that is broken into parts, a point is mapped to the whole view and then moved with its part.
static bool isBroken(GView const& view) { return view.getViewLayout().numParts() >= 2; }

void GContextVhlr::localToPage(double const pnt[3], double out[3]) const {
  GView const& view = *getGView();
  if (isBroken(view)) {
    view.getLocalToWhole().transformPoint(pnt, out);
    if (view.getPieceIndex() == -1)
      view.getViewLayout().wholeToBroken(out, view.getLayoutScalar(), view.getProjToEyeTrf4(), view.getBoundedSpace());
    view.getPieceTrf().transformPoint(out, out);
  } else {
    view.getLocalToPage().transformPoint(pnt, out);
  }
  if (view.isDepthNegated()) out[2] = -out[2];
}

void GContextVhlr::pageToLocal(double const pnt[3], double out[3]) const {
  GView const& view = *getGView();
  XYZ onPage(pnt);
  if (view.isDepthNegated()) onPage.z = -onPage.z;
  if (!isBroken(view)) return view.getPageToLocal().transformPoint(onPage, out);

  Trf pageToPiece = view.getPieceTrf();
  (void)pageToPiece.invert();
  pageToPiece.transformPoint(onPage, onPage);
  if (view.getPieceIndex() == -1)
    view.getViewLayout().brokenToWhole(onPage, view.getLayoutScalar(), view.getProjToEyeTrf4(), view.getBoundedSpace());
  view.getWholeToLocal().transformPoint(onPage, out);
}

void GContextVhlr::pageToLocal(Arr<double[3]> const& points, Arr<double[3]>* out) const {
  out->resize(points.size());
  for (int i = 0; i < points.size(); ++i) pageToLocal(points[i], (*out)[i]);
}

// Lengths

static double divideByWeight(double length, Trf4 const& trf, double const pnt[3]) {
  double const(&row)[4] = trf.m[3];
  double const weight = vecDot(row, pnt) + row[3];
  return std::abs(weight) <= DOUBLE_EPS ? length : length / weight;
}

double GContextVhlr::localToPage(double length) const { return length * getGView()->getLengthScale(); }
double GContextVhlr::localToPage(double length, double const pnt[3]) const {
  return divideByWeight(length, getGView()->getLocalToPage(), pnt);
}
double GContextVhlr::pageToLocal(double length, double const pnt[3]) const {
  return divideByWeight(length, getGView()->getPageToLocal(), pnt);
}
