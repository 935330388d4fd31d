// Arcs about the axis of another.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Owner.h"

class GArc;
class GCurve;

// The path, which is an arc, widened or narrowed and moved along its axis until it leads through both points. Empty when
// they differ in height or distance from the axis. A_SOURCE: who reports.
Err makeCoaxialArc(GCurve const& path, double const* start, double const* end, double eps, char const* A_SOURCE,
                   Owner<GArc>* result);
