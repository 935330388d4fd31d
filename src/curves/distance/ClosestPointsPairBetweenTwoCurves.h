// One pair of closest points of two curves, as the public interface hands it out.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Objects.h"
#include "basalt/geometry/XYZ.h"

// Each value is unset until its setter was called; reading it before throws an InvalidOperationException.
class ClosestPointsPairBetweenTwoCurves : public AObject, public ReferenceableClass {
 public:
  A_RUNTIME(ClosestPointsPairBetweenTwoCurves, AObject)

  ClosestPointsPairBetweenTwoCurves();
  ClosestPointsPairBetweenTwoCurves(ClosestPointsPairBetweenTwoCurves const& other);
  // Copies the flags along with the values, so what is unset in other becomes unset here, even if
  // it was set before.
  ClosestPointsPairBetweenTwoCurves& operator=(ClosestPointsPairBetweenTwoCurves const& other) = default;
  Owner<ClosestPointsPairBetweenTwoCurves> copy() const;
  // The raw pointer is an owning one: a direct caller has to free the object, while copy() wraps
  // it in an Owner.
  virtual ClosestPointsPairBetweenTwoCurves* copyVirtual() const;

  XYZ getXYZPointOnFirstCurve() const;
  XYZ getXYZPointOnSecondCurve() const;
  double getParameterOnFirstCurve() const;
  double getParameterOnSecondCurve() const;
  double getDistance() const;
  void setXYZPointOnFirstCurve(XYZ const& point);
  void setXYZPointOnSeconCurve(XYZ const& point);
  void setParameterOnFirstCurve(double param);
  void setParameterOnSecondCurve(double param);
  void setDistance(double distance);

 private:
  // These work on the fields themselves: the getters throw for an unset value, the setters store
  // without any check.
  XYZ getXYZPointOnFirstCurve_() const;
  XYZ getXYZPointOnSecondCurve_() const;
  double getParameterOnFirstCurve_() const;
  double getParameterOnSecondCurve_() const;
  double getDistance_() const;
  void setXYZPointOnFirstCurve_(XYZ const& point);
  void setXYZPointOnSeconCurve_(XYZ const& point);
  void setParameterOnFirstCurve_(double param);
  void setParameterOnSecondCurve_(double param);
  void setDistance_(double distance);

  XYZ m_pointOnFirstCurve, m_pointOnSecondCurve;
  double m_parameterOnFirstCurve = 0, m_parameterOnSecondCurve = 0, m_distance = 0;
  // One flag for each value, since the value itself can't tell: 0 is a valid parameter or
  // distance, and also what those fields start with. No setter lowers a flag again.
  bool m_hasPointOnFirstCurve = false, m_hasPointOnSecondCurve = false;
  bool m_hasParameterOnFirstCurve = false, m_hasParameterOnSecondCurve = false, m_hasDistance = false;
};
