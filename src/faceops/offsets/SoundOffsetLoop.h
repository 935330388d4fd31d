// Tells offset loops that went wrong.
#pragma once

class CurveLoop;
class EdgeLoop;

// Whether an offset loop is closed, doesn't meet itself and runs the same way round as the loop of the face.
bool isSoundOffsetLoop(CurveLoop const& offsetLoop, EdgeLoop const& loop);
