// The surface of revolution: S(u, v) = centre + X(v) (cos u x + sin u y) + Z(v) z, with the profile (X, 0, Z).
#pragma once

#include "surfaces/analytic/AxialSurface.h"

class ConeSurf;
class SurfParamTrf;
// The profile stands in coordinates of the surface's frame, in the half-plane y = 0, x >= 0, and v is its own parameter.
// Where it meets the axis the surface has a pole. Only a surface that was read, or is about to be, may lack a profile:
// what needs one then warns and answers neutrally.
class SurfRev : public AxialSurface {
 public:
  A_RUNTIME(SurfRev, Surface)

  enum SurfRevGeomType : int {
    SurfRevDegen = 0,
    SurfRevPlane = 1,
    SurfRevCylinder = 2,
    SurfRevCone = 3,
    SurfRevTorus = 4,   // an arc about a centre off the axis
    SurfRevSphere = 5,  // an arc about a centre on the axis
    SurfRevGeneral = 6
  };

  SurfRev();
  SurfRev(SurfRev const& other);
  ~SurfRev() override;
  // The profile is given in world coordinates and copied.
  SurfRev(double const* xVec, double const* yVec, double const* zVec, double const* center, GCurve const* profile);
  SurfRev(XYZ const& xVec, XYZ const& yVec, XYZ const& zVec, XYZ const& origin, GCurve const* profileCurve);  // checks

  // The simplest surface that the profile sweeps: a plane, a cylinder or a SurfRev. Empty after a warning: none.
  static Owner<Surface> create(Frame const& frameOfReference, GCurve const* profileCurve);
  static Owner<Surface> create(Frame const& frameOfReference, GCurve const* profileCurve, double startAngle,
                               double endAngle);
  static Owner<Surface> create(XYZ const& axisBasePoint, XYZ const& axisDirection, GCurve const* profileCurve);
  static Owner<Surface> create(XYZ const& axisBasePoint, XYZ const& axisDirection, GCurve const* profileCurve,
                               double startAngle, double endAngle);
  static bool isValidProfileCurve(Frame const& frameOfReference, GCurve const* profileCurve);
  static bool isValidProfileCurve(XYZ const& axisBasePoint, XYZ const& axisDirection, GCurve const* profileCurve);

  Owner<SurfRev> copy(bool copyEnvelope) const;
  Owner<SurfRev> copySurfRev() const;

  void getAxisDir(double* axis) const { getAxis(axis); }
  Err getTrfFromCanonical(Trf* out) const;  // from the frame's coordinates to the world's
  Err getTrfToCanonical(Trf* out) const;

  GCurve const* getProfile() const { return m_pProfileCurve.get(); }
  Owner<GCurve> getProfileCurve() const;
  void getProfileCurveInSurfRevXYZ(Owner<GCurve>* out) const;
  Owner<GCurve> getProfileCurveInWorldCoordinates() const;        // empty after a warning: none
  Owner<GCurve> getProfileCurveInWorldCoordinatesForAPI() const;  // throws in that case
  int getProfileCurveType() const;
  double getProfileEndParam(int end) const;
  double evaluateRadius(double v) const;

  SurfRevGeomType getGeomType() const;
  // An equal plane, cylinder or cone, if there is one. The map takes this surface's parameters to its; a plane has none.
  SurfRevGeomType getSimplifiedSurface(Owner<Surface>* simplified, bool setEnvelope, Owner<SurfParamTrf>* trf) const;
  Err getConeVertex(double* vertex, double* vertexParam) const;
  Err getTorusAttributes(double* centreX, double* radius, double* centreZ) const;  // of any arc
  Err getTorusRadii(double* major, double* minor) const;

  // Whether the profile reaches the axis at or beyond its ends, and at which parameter.
  Err getPoles(bool* startPole, bool* endPole, double* startV, double* endV, bool withinEnvelope) const;
  // The map takes the cone's parameters to this surface's.
  Err getTangentConeAtSingularPnt(double const* uv, Owner<ConeSurf>* cone, TrfUV* trf) const;
  // The curve turned about the axis into the half-plane of the profile, in the frame's coordinates. The caller's.
  GCurve* projectCrvInSurfRevXYZ(GCurve const* crv) const;

  void dump(ADumpContext& context) const override;
  Surface* copyVirtual(bool copyEnvelope) const override;
  Surface* copyVirtual() const override;
  void evaluate(double const* uv, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                double* N = nullptr) const override;
  SurfaceType surfaceType() const override;
  bool isParamCyclic(int index, double* period = nullptr) const override;
  bool isParallelToVec(double const* vec) const override;
  Err findSingularities(bool* found, Arr<UV>* pnts = nullptr, bool includeExtension = false) const override;
  Err transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) override;
  Err projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const override;
  Err projectCurve(GCurve const* curve, double const* range, double const* dir, TessEpsCntrl const& tols,
                   Arr<double[2]>* uvs, Arr<double>* params = nullptr, bool* isArc = nullptr,
                   Owner<GCurve>* projected = nullptr) const override;
  Err isIsoparametricCurveLinear(int fixedIndex, double value, bool* linear) const override;
  Err getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const override;
  Err createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                               bool exactOnly = false, TrfParam* origToFlipped = nullptr,
                               bool* exact = nullptr) const override;
  Err getIsoparametricCurveLength(double start, double end, bool varyingIndex, double& length, bool& exact,
                                  double value) const override;
  Err intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const override;
  Err getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool gridMode, double* steps,
                  bool* straight = nullptr) const override;
  Err getUVGridDimsFor3DSizeBound(double const* sizeBound, double* steps, Envelope const* env) const override;
  bool addInnerVerticesForCutting(Plane const* plane, Arr<double[2]>& uvs, Arr<double[2]>& dirs) const override;
  Owner<Surface> offset(double distance, SurfaceOffsetOptions const* options, Err* err = nullptr,
                        bool* hasMap = nullptr, TrfUV* trf = nullptr) const override;
  Err mayHaveConvexities(bool* may) const override;
  Err mayHaveConcavities(bool flip, bool* may) const override;
  Err getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const override;
  Err getArea1Form(Owner<ParamOneForm>* form) const override;

 protected:
  Err findSingularSilhouetteDir(double const* uv, double const* viewDir, double* uvDir) const override;
  Err projectPntToSurf_(double const* pnt, double* uv, double* dist) const override;

 private:
  void constructor_(double const* xVec, double const* yVec, double const* zVec, double const* center,
                    GCurve const* profile);
  static Owner<Surface> create_(Frame const& frame, GCurve const* profile);
  static Owner<Surface> create_(Frame const& frame, GCurve const* profile, double startAngle, double endAngle);
  static Owner<Surface> create_(XYZ const& axisPoint, XYZ const& axisDir, GCurve const* profile);
  static Owner<Surface> create_(XYZ const& axisPoint, XYZ const& axisDir, GCurve const* profile, double startAngle,
                                double endAngle);
  static bool isValidProfileCurve_(Frame const& frame, GCurve const* curve);
  static bool isValidProfileCurve_(XYZ const& origin, XYZ const& axisDir, GCurve const* curve);
  Owner<GCurve> getProfileCurve_() const;
  Owner<GCurve> getProfileCurveInWorldCoordinates_() const;
  Owner<GCurve> getProfileCurveInWorldCoordinatesForAPI_() const;
  Owner<GCurve> buildProfileCurveInWorldCoordinates(char const** problem) const;

  bool hasProfile(char const* operation) const;                   // warns when not
  Err getRadiusRange(double v0, double v1, double* radii) const;  // lowest and highest X between two v
  Owner<GCurve> makeMeridian(double u) const;                     // the profile in world coordinates, turned to u
  Owner<GCurve> makeParallel(double v) const;                     // a full circle whose parameter is u; null at a pole
  void projectBeyondEnd(double const* pnt, double* uv) const;
  bool hasNearerFoot(double const* pnt, double distToPole) const;
  // ERR_SINGULAR: the profile runs along the axis.
  Err findAxisCrossings(bool withinBounds, Arr<double>* params) const;
  // The unit direction in which the profile leaves the pole at one of its ends, and the change of v along it.
  Err findPoleDir(double const* uv, double* pole, double* dir, double* vPerLength) const;

  Owner<GCurve> m_pProfileCurve;
};
