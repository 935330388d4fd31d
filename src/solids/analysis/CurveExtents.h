// The stretch of a curve that a piece of it covers.
#pragma once

#include "basalt/Containers.h"

class CurveExtents {
 public:
  double getStartParameter() const { return m_startParameter; }
  double getEndParameter() const { return m_endParameter; }
  void setStartParameter(double parameter) { m_startParameter = parameter; }
  void setEndParameter(double parameter) { m_endParameter = parameter; }
  Owner<CurveExtents> copy() const { return Owner<CurveExtents>(new CurveExtents(*this)); }

 private:
  double m_startParameter = 0, m_endParameter = 0;
};
