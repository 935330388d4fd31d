// How a frame turns while it travels along the curves of a sweep path.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/Objects.h"
#include "pictor/curves/Tolerances.h"

class GCurve;

enum TransportType : int {
  TRANSPORT_FRENET = 0,         // with the curve's tangent, principal normal and binormal
  TRANSPORT_CLOSEST_FRAME = 1,  // turns as little as possible about the tangent; what sweeps use
  TRANSPORT_HORIZONTAL = 2      // keeps one axis at right angles to an up direction
};

// One object serves one thread at a time: the kinds keep what they have found out about curves.
class Transport : public AObject {
  A_RUNTIME(Transport, AObject)

  explicit Transport(TessEpsCntrl const& tols) : m_tessEpsCntrl(tols) {}

  virtual TransportType transportType() const = 0;

  // The rigid transform that carries the frame at startPar to the frame at endPar, which may be the smaller one, and its
  // derivative by endPar: a point p of a profile travels as trf(p) with the velocity dTrf(p). One output may be null.
  virtual Err getCurveTransportTrf(GCurve const* curve, double startPar, double endPar, Trf* trf, Trf* dTrf) const = 0;

  virtual bool pathIsInvariant() const { return true; }

  // Whether some axis of the travelling frame keeps its direction all along the curve.
  virtual Err isParallel(GCurve const* curve, bool* parallel) const;
  virtual Err isSweepPathCurveAcceptable(GCurve const* curve, bool* acceptable) const;
  virtual Err transportFrame(Frame const& in, GCurve const* curve, double startPar, double endPar, Frame& out) const;

  // The transform from one place on a chain of curves to another, either way, corners included. Each curve has its own
  // transport.
  static Err getTransportTrf(Arr<GCurve const*> const& pathCurves, OwnerArr<Transport> const& transports,
                             int startCurve, double startPar, int endCurve, double endPar, Trf* trf);

  // The smallest turn from the end tangent of one curve to the start tangent of the next. Where the path turns back on
  // itself it is a half turn in the plane of the two curves. Curves that don't meet: ERR_BAD_ARGUMENTS.
  static Err getCornerTurningTrf(GCurve const* first, GCurve const* second, Transport const* firstTransport,
                                 Transport const* secondTransport, Trf* trf);

 protected:
  Transport() = default;

  TessEpsCntrl m_tessEpsCntrl;
};
