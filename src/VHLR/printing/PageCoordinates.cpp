// From the model to the page and back.
#include <cmath>

#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/shared/DisplayCoordinates.h"
#include "pictor/draw/GView.h"

void GContextVhlr::localToPage(double const pnt[3], double out[3]) const {
  modelToDisplay(*getGView(), pnt, out);
  if (getGView()->isDepthNegated()) out[2] = -out[2];
}

// Undoes localToPage step by step, so the depth sign is turned back before displayToModel runs;
// the copy leaves the caller's point as it was.
void GContextVhlr::pageToLocal(double const pnt[3], double out[3]) const {
  XYZ onPage(pnt);
  if (getGView()->isDepthNegated()) onPage.z = -onPage.z;
  displayToModel(*getGView(), onPage, out);
}

void GContextVhlr::pageToLocal(Arr<double[3]> const& points, Arr<double[3]>* out) const {
  out->resize(points.size());
  for (int i = 0; i < points.size(); ++i) pageToLocal(points[i], (*out)[i]);
}

// Lengths

static double divideByWeight(double length, Trf4 const& trf, double const pnt[3]) {
  // The last matrix row gives the homogeneous weight at pnt: with row (0, 0, 0.5, 1) and z = 2 it
  // is 2, so a length of 10 becomes 5. Near zero the length is returned undivided.
  double const(&row)[4] = trf.m[3];
  double const weight = vecDot(row, pnt) + row[3];
  return std::abs(weight) <= DOUBLE_EPS ? length : length / weight;
}

double GContextVhlr::localToPage(double length) const { return length * getGView()->getLengthScale(); }
double GContextVhlr::localToPage(double length, double const pnt[3]) const {
  return divideByWeight(length, getGView()->getLocalToPage(), pnt);
}
// Here pnt is a page point, because the weight comes from the page-to-local matrix.
double GContextVhlr::pageToLocal(double length, double const pnt[3]) const {
  return divideByWeight(length, getGView()->getPageToLocal(), pnt);
}
