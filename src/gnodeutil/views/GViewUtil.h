// What a view shows, in terms of the model.
#pragma once

#include "basalt/Containers.h"

class GCurve;
class GNode;
class GView;
class Outline;

// Views need display data for everything but lengths and tolerances.
namespace GViewUtil {

// The length of that many pixels in the model; 0 without a view.
double convertPixelSizeIntoPhisical(GView const* view, int numPixels);

// How near to a node a pick must be. In a perspective view an end of a curve or an edge that lies beyond the middle of the
// view allows for more: 0 looks at the start alone, 1 at the end.
double getLocalPickEpsForGNode(GView const* view, GNode const* node, int end);

// The first piece of a line or an arc that shows in a display region, or with wholeDisplay in the whole display. A curve
// outside comes as it is. False for other curves, which give nothing.
bool getVisibleCurveSeg(GView const* view, GCurve const* curve, Owner<GCurve>& visible, bool wholeDisplay);

// Of the middles of what display regions show of a box, the one nearest to its centre. False: they show nothing of it.
bool getVisibleModelPoint(GView const* view, Outline const& modelBox, double* pnt);

bool isModelPointInsideDisplay(GView const* view, double const* pnt);  // or on its border

}
