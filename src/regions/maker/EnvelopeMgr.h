// The boxes of curves and loops in one plane, each computed once.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class CurveLoop;
class GCurve;
class Plane;

// Boxes belong to the objects, not to their shape: a manager lives no longer than the curves stay as they are.
class EnvelopeMgr {
 public:
  explicit EnvelopeMgr(Plane const* plane);  // must outlive the manager; null: the world's x-y plane

  // Once there are boxes, only to a plane with the same frame.
  Err setPlane(Plane const* plane);
  // out may be null.
  Err getCurveEnvelope(GCurve const* curve, Envelope* out);
  Err getLoopEnvelope(CurveLoop const* loop, Envelope* out);

  // Also true when it isn't known. The second one is asked for the box of b; null: this one.
  bool curvesMayInterfere(GCurve const* a, GCurve const* b, EnvelopeMgr* other);
  bool loopsMayInterfere(CurveLoop const* a, CurveLoop const* b, EnvelopeMgr* other);

  static bool planesAreCompatible(Plane const* p, Plane const* q);

 private:
  crs::Map<GCurve const*, Envelope> m_curveEnvelopes;
  crs::Map<CurveLoop const*, Envelope> m_loopEnvelopes;
  double m_tolerance;
  Plane const* m_plane;
};
