// What cylinders, cones and surfaces of revolution have in common: a frame whose z is the axis, and u turning about it.
#pragma once

#include "surfaces/Surface.h"

class GArc;

// Not a kind of its own: the kinds' runtime classes have Surface as their base, and list these members in their tables.
class AxialSurface : public Surface {
 public:
  // Axes first, centre last; outputs may be null. The frame may be left-handed.
  void getVecs(double* xVec, double* yVec, double* zVec, double* center) const;
  void getAxis(double* axis) const;
  XYZ getAxis() const { return XYZ(m_zVec); }
  void getCenter(double* center) const;
  XYZ getCenter() const { return XYZ(m_center); }
  bool isRightHanded() const;
  GArc const* asCoaxialArc(GCurve const& curve, double tol) const;  // null unless an arc that turns about the axis

  XYZ getOriginProperty() const { return getCenter(); }
  XYZ getXDirProperty() const { return XYZ(m_xVec); }
  XYZ getYDirProperty() const { return XYZ(m_yVec); }
  XYZ getAxisProperty() const { return getAxis(); }

 protected:
  AxialSurface() = default;
  AxialSurface(AxialSurface const& other) = default;
  void storeVecs(double const* xVec, double const* yVec, double const* zVec, double const* center);

  // The unit vector that points away from the axis at u, and its derivative.
  void getDirs(double u, double* radial, double* turning) const;
  XYZ getRadialDir(double u) const;
  // Coordinates along the three axes of the vector from the centre to a point; null: the world's origin.
  XYZ getFrameCoords(double const* pnt) const;
  // The angle about the axis of a point in frame coordinates, from 0 to a full turn; 0 on the axis.
  static double getAngleOf(XYZ const& frameCoords);
  // Moves the frame; vectors stay unit. The scale is that of the transform.
  Err transformFrame(Trf const& trf, double scale);
  double adjustAngleToEnvelope(double u) const;  // by whole turns, into the turn about the envelope's middle
  void dumpFrame(ADumpContext& context) const;

  // The isoline of a surface that is straight along v: a ruling, or an arc of the circle at `value`, whose parameter is u.
  Err createRulingOrArc(int varyingIndex, double start, double end, double value, GArc const& circle,
                        Owner<GCurve>* out, TrfParam* origToFlipped, bool* exact) const;

  double m_center[3] = {0, 0, 0};
  double m_xVec[3] = {0, 0, 0};
  double m_yVec[3] = {0, 0, 0};
  double m_zVec[3] = {0, 0, 0};
};
