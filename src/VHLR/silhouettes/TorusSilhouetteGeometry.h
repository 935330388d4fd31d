// Silhouettes of tori in parallel views.
#pragma once

#include "VHLR/silhouettes/SilhouetteGeometry.h"

class GArc;

// A surface of revolution with an arc as its profile, seen at a slant to its axis. View vector and profile stand in the
// coordinates of the surface's frame.
//
// The tube angle a = sign v + phase is measured from the x axis towards the axis of revolution: the torus' point is
// ((R + r cos a) cos u, (R + r cos a) sin u, r sin a).
class TorusSilhouetteGeometry : public SilhouetteGeometry {
 public:
  TorusSilhouetteGeometry(Face const* face, double const viewVec[3], GArc const* profileArc,
                          SilhouetteViewInfo const* view, double majorRadius, double minorRadius);

  int getDrivingParam() const override { return 0; }
  double evaluate(double const* uv) const override;
  bool mayUseAnalyticRoots() const override { return true; }
  void computeSplitParams() override;
  Err solveOtherParam(double t, int branch, double* out) const override;
  int getBranch(double const* uv) const override;
  Err getParamStep(double u, double v, int paramIdx, double tol, double* step) const override;
  bool splitsBranch(int branch) const override { return branch > 0; }
  double orderRange(double* a, double* b, double* dir) const override;

 protected:
  double getTubeAngle(double v) const { return m_sign * v + m_phase; }
  double getParamOfTubeAngle(double angle) const { return (angle - m_phase) * m_sign; }

  double m_phase = 0;
  double m_sign = 1;
  double m_majorRadius;
  double m_minorRadius;
};

// The same seen across its axis: the two meridians where the surface turns away sideways.
class TorusSilhouetteGeometryConstU final : public TorusSilhouetteGeometry {
 public:
  TorusSilhouetteGeometryConstU(Face const* face, double const viewVec[3], GArc const* profileArc,
                                SilhouetteViewInfo const* view, double majorRadius, double minorRadius);

  int getDrivingParam() const override { return 1; }
  double evaluate(double const* uv) const override;
  bool mayUseAnalyticRoots() const override { return false; }
  void computeSplitParams() override;
  Err solveOtherParam(double t, int branch, double* out) const override;
  int getBranch(double const* uv) const override;
  Err getParamStep(double u, double v, int paramIdx, double tol, double* step) const override;
  bool splitsBranch(int) const override { return true; }
  double orderRange(double* a, double* b, double* dir) const override;

 private:
  double m_constants[2];  // the u of each branch
};

// The circles at the top and the bottom of the tube, in the same view.
class TorusSilhouetteGeometryConstV final : public TorusSilhouetteGeometry {
 public:
  TorusSilhouetteGeometryConstV(Face const* face, double const viewVec[3], GArc const* profileArc,
                                SilhouetteViewInfo const* view, double majorRadius, double minorRadius);

  int getDrivingParam() const override { return 0; }
  double evaluate(double const* uv) const override;
  bool mayUseAnalyticRoots() const override { return false; }
  void computeSplitParams() override;
  Err solveOtherParam(double t, int branch, double* out) const override;
  int getBranch(double const* uv) const override;
  Err getParamStep(double u, double v, int paramIdx, double tol, double* step) const override;
  bool splitsBranch(int) const override { return true; }
  bool isTurnedAway(double u) const override;
  double orderRange(double* a, double* b, double* dir) const override;

 private:
  void findSide();

  double m_constants[2];            // the v of each branch
  double m_side = 1;                // of the cosine around the tube, on which the face looks away from the axis
  bool m_isRoundingOfHole = false;  // the face looks towards the axis all over
};
