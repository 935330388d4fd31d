// From the model to the display of a view, and back.
#pragma once

class GView;

bool isBrokenView(GView const& view);  // drawn in parts, each moved to a place of its own
// The outputs may be the inputs.
void moveWholeToDisplay(GView const& view, double const pnt[3],
                        double out[3]);  // from the view as it was before it broke
void modelToDisplay(GView const& view, double const pnt[3], double out[3]);
void displayToModel(GView const& view, double const pnt[3], double out[3]);
