// The frame of profiles on its way along a path.
#pragma once

#include "basalt/Codes.h"

class Frame;
class GCurve;
class Transport;

// Where the frame that stands at the path parameter `from` is at `to`. deriv, unless null: how it moves there, by `to`; the
// origin is the velocity of the frame's own.
Err getTravellingFrame(Transport const& transport, GCurve const& path, Frame const& start, double from, double to,
                       Frame* frame, Frame* deriv);
