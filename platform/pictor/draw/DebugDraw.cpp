// The entries through which debugging code draws. They are looked up by name, so there is no header. There is no display
// here: a drawing is counted and done.
#include <atomic>

class GCurve;
class GEdge;
class GFace;
class GNode;
class Outline;

std::atomic<int> dbgDrawCount = 0;

static int countDrawing() {
  ++dbgDrawCount;
  return 0;
}

extern "C" {
int dbgDrawGNode(GNode const*) { return countDrawing(); }
int dbgDrawCurveInternal(GCurve const*, int) { return countDrawing(); }
int dbgDrawEdgeInternal(GEdge const*) { return countDrawing(); }
int dbgDrawFaceInternal(GFace const*) { return countDrawing(); }
int dbgDrawOutlineInternal(Outline const*) { return countDrawing(); }
int dbgDrawPointInternal(double const*) { return countDrawing(); }
}
