// What is known in closed form about the silhouette of one face in one view.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class Face;
class SilhouetteViewInfo;
class Surface;

// The silhouette as curves over one of the face's parameters, the driving one: for each of its values the other parameter is
// known on each of two branches. Lives on its user's stack for one trace; face and view must outlive it.
class SilhouetteGeometry {
 public:
  virtual ~SilhouetteGeometry() = 0;

  virtual int getDrivingParam() const = 0;              // 0: u, 1: v
  virtual double evaluate(double const* uv) const = 0;  // zero on the silhouette
  virtual bool mayUseAnalyticRoots() const = 0;         // see SilhouetteFuncOnFace
  virtual void getSplitParams(Arr<double>* out) const;  // of the driving parameter, where traces are split
  virtual void computeSplitParams() {}
  // The other parameter at a value of the driving one.
  virtual Err solveOtherParam(double t, int branch, double* out) const = 0;
  virtual int getBranch(double const* uv) const = 0;  // 0 or 1
  // The step of a parameter that keeps the chord within tol of the silhouette. An error: none is known.
  virtual Err getParamStep(double u, double v, int paramIdx, double tol, double* step) const;
  virtual bool splitsBranch(int branch) const;
  virtual bool isTurnedAway(double) const { return false; }  // from the viewer, beside the silhouette
  // Puts a and b in the order in which they are traced; *dir, which is also returned, is 1 when b is the greater one, else -1.
  virtual double orderRange(double* a, double* b, double* dir) const;
  virtual Err getPointsPerSegment(void const*, int* n) const;

  // Moves a periodic parameter by whole periods, into the one about the middle of the surface's envelope.
  Err wrapSilhouetteParam(int paramIdx, double value, double* out) const;

  bool isConstructedOk() const { return m_constructedOk; }  // a warning told why not
  SilhouetteViewInfo const* getView() const { return m_view; }

 protected:
  // viewVec: the view direction in the frame in which the derived class works.
  SilhouetteGeometry(Face const* face, double const viewVec[3], SilhouetteViewInfo const* view);

  Surface const* m_surface = nullptr;
  Face const* m_face;
  Envelope m_envelope;
  UV m_centre;
  bool m_cyclic[2] = {false, false};
  double m_period[2] = {0, 0};
  SilhouetteViewInfo const* m_view;
  XYZ m_viewVec;
  Arr<double> m_splitParams;
  bool m_constructedOk = false;
};
