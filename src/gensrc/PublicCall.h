// What every function of the public interface does around its implementation: checks first, then the call, then the
// translation of what comes back.
//
//   Owner<Plane> Plane::createByNormalAndOrigin(XYZ normal, XYZ origin) {
//     PublicCall const call;
//     call.checkWithinLengthLimits(origin, "origin");
//     call.checkNotZero(normal, "normal");
//     return call.translate([&] { return createByNormalAndOrigin_(normal, origin); });
//   }
//
// The first check that fails throws, and nothing after it runs. A plain function calls its implementation without
// translate and lets every exception through.
#pragma once

#include <source_location>
#include <utility>

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/diagnostics/Exceptions.h"

class GCurve;

class PublicCall {
 public:
  using Where = std::source_location;

  explicit PublicCall(Where where = Where::current()) : m_signature(where.function_name()) {}

  // Each check has its own line in the exception's identity.
  void checkNotNull(void const* argument, char const* name, Where where = Where::current()) const;
  void checkArgument(bool accepted, char const* name, char const* message, Where where = Where::current()) const;
  void checkInRange(bool accepted, char const* name, char const* message, Where where = Where::current()) const;
  void checkConsistent(bool accepted, char const* name, char const* message, Where where = Where::current()) const;
  void checkState(bool accepted, char const* message, Where where = Where::current()) const;
  void checkEnum(bool isNamedValue, char const* name, char const* enumName, Where where = Where::current()) const;

  void checkWithinLengthLimits(XYZ const& pnt, char const* name, Where where = Where::current()) const;
  void checkNotZero(XYZ const& vec, char const* name, Where where = Where::current()) const;
  void checkUnit(XYZ const& vec, char const* name, Where where = Where::current()) const;
  void checkOrthogonal(XYZ const& a, XYZ const& b, char const* nameA, char const* nameB,
                       Where where = Where::current()) const;
  void checkDifferent(XYZ const& a, XYZ const& b, char const* nameA, char const* nameB,
                      Where where = Where::current()) const;
  void checkBasis(XYZ const& x, XYZ const& y, XYZ const& z, Where where = Where::current()) const;
  void checkFrame(Frame const& frame, Where where = Where::current()) const;
  void checkPositiveLength(double length, char const* name, Where where = Where::current()) const;
  void checkZeroOrOne(int index, char const* name, Where where = Where::current()) const;
  void checkConformal(Trf const& trf, Where where = Where::current()) const;
  void checkScalePositive(Trf const& trf, Where where = Where::current()) const;
  void checkArcAngles(double startAngle, double endAngle, Where where = Where::current()) const;

  // The messages say "The input curve" and "The curve", or name the argument.
  void checkBoundCurve(GCurve const* curve, char const* name, bool namedInMessage = false,
                       Where where = Where::current()) const;
  void checkNotDegenerate(GCurve const* curve, char const* name, bool namedInMessage = false,
                          Where where = Where::current()) const;
  void checkNotHelical(GCurve const* curve, char const* name, Where where = Where::current()) const;
  void checkNoHelices(Arr<GCurve const*> const& curves, char const* name, Where where = Where::current()) const;
  void checkOpenOrShort(GCurve const* curve, char const* name, Where where = Where::current()) const;
  void checkLongEnoughForCurve(double thickness, char const* name, Where where = Where::current()) const;

  FunctionId getId(Where where = Where::current()) const;

  // Argument and invalid-operation exceptions pass when the implementation itself raised them; others of these kinds
  // become internal ones. Everything else passes.
  template <class F>
  auto translate(F&& implementation) const {
    try {
      return std::forward<F>(implementation)();
    } catch (ArgumentException const& e) {
      if (e.getFunctionId().isImplementationOf(m_signature)) throw;
      throw InternalException(e);
    } catch (InvalidOperationException const& e) {
      if (e.propagatesUnchanged() || e.getFunctionId().isImplementationOf(m_signature)) throw;
      throw InternalException(e);
    }
  }

 private:
  char const* m_signature;
};
