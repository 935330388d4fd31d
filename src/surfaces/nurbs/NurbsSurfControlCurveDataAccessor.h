// One row or column of an imported surface's control points as a NURBS curve.
#pragma once

#include "basalt/Codes.h"
#include "pictor/curves/splines/NurbsCurveDataAccessor.h"

class TempImportNurbsSurf;

// Refers to the surface: only for as long as that lives.
class NurbsSurfControlCurveDataAccessor : public NurbsCurveDataAccessor {
 public:
  // Starts with the first curve that runs in u.
  explicit NurbsSurfControlCurveDataAccessor(TempImportNurbsSurf const& surface) : m_surface(&surface) {}

  // direction 0: the curve runs in u, 1: in v. index: its place in the other direction.
  Err setControlCurve(int direction, int index);

  bool isRational() const override;
  int getDegree() const override;
  int getNumKnots() const override;
  int getNumControlPoints() const override;
  WPoint const& getCtrlPoint(int i) const override;
  double getKnot(int i) const override;

 private:
  TempImportNurbsSurf const* m_surface;
  int m_direction = 0;
  int m_index = 0;
};
