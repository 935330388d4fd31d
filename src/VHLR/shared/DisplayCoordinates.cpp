#include "VHLR/shared/DisplayCoordinates.h"

#include "pictor/draw/GView.h"

bool isBrokenView(GView const& view) { return view.getViewLayout().numParts() >= 2; }

void moveWholeToDisplay(GView const& view, double const pnt[3], double out[3]) {
  XYZ moved(pnt);
  if (isBrokenView(view) && view.getPieceIndex() == -1)
    view.getViewLayout().wholeToBroken(moved, view.getLayoutScalar(), view.getProjToEyeTrf4(), view.getBoundedSpace());
  view.getPieceTrf().transformPoint(moved, out);
}

void modelToDisplay(GView const& view, double const pnt[3], double out[3]) {
  if (!isBrokenView(view)) return view.getLocalToPage().transformPoint(pnt, out);
  view.getLocalToWhole().transformPoint(pnt, out);
  moveWholeToDisplay(view, out, out);
}

void displayToModel(GView const& view, double const pnt[3], double out[3]) {
  if (!isBrokenView(view)) return view.getPageToLocal().transformPoint(pnt, out);
  Trf displayToPiece = view.getPieceTrf();
  (void)displayToPiece.invert();
  displayToPiece.transformPoint(pnt, out);
  if (view.getPieceIndex() == -1)
    view.getViewLayout().brokenToWhole(out, view.getLayoutScalar(), view.getProjToEyeTrf4(), view.getBoundedSpace());
  view.getWholeToLocal().transformPoint(out, out);
}
