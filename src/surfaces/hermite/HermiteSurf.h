// The bicubic spline surface over a grid of nodes.
#pragma once

#include "basalt/solvers/Interpolation.h"
#include "surfaces/Surface.h"
#include "surfaces/hermite/HermiteSrfApproximatorHelper.h"
#include "surfaces/hermite/SplineSrfNode.h"

class GHermiteSpline;

// Between neighbouring parameters the surface is cubic in u and in v. In a periodic direction the last parameter closes the
// period: the last column, or row, of nodes is followed by the first, which isn't repeated. All other surfaces without a
// closed form are approximated by this kind.
class HermiteSurf : public Surface {
 public:
  A_RUNTIME(HermiteSurf, Surface)

  HermiteSurf();  // without nodes, to be filled by `compute` or `approximateFcn`
  HermiteSurf(HermiteSurf const& other);
  ~HermiteSurf() override;

  // Surfaces through grids of points, as `compute` takes them; an empty list counts as not given. Lists that don't fit
  // together throw. Empty: no surface could be built.
  static Owner<HermiteSurf> create(int numU, int numV, Arr<XYZ> const& points);
  static Owner<HermiteSurf> create(int numU, int numV, Arr<XYZ> const& points, bool periodicU, bool periodicV);
  static Owner<HermiteSurf> create(int numU, int numV, Arr<XYZ> const& points, bool periodicU, bool periodicV,
                                   Arr<double> const& uParams, Arr<double> const& vParams, Arr<XYZ> const& endTangentsU,
                                   Arr<XYZ> const& endTangentsV, Arr<XYZ> const& cornerTwists, Arr<XYZ> const& twists);
  bool isValid() const { return m_constructedOK; }

  Owner<HermiteSurf> copy(bool copyEnvelope) const;  // empty for a surface without nodes
  Owner<HermiteSurf> copyHermiteSurf() const;

  // Lays the surface through points, u fastest. The counts are those of the parameters: a periodic direction has one point
  // less. Missing parameters are mean chord lengths, and then only the directions of end tangents count. End tangents along
  // u: for each row the derivative at the first u, then for each row that at the last u; those along v likewise. Corner
  // twists: at (first u, first v), (first u, last v), (last u, first v), (last u, last v). twists: one for each point.
  // After an error the surface isn't valid, unless it was left alone because of bad arguments.
  Err compute(int numU, int numV, Arr<double[3]> const& points, bool const* periodic,
              Arr<double> const* uParams = nullptr, Arr<double> const* vParams = nullptr,
              Arr<double[3]> const* endTangentsU = nullptr, Arr<double[3]> const* endTangentsV = nullptr,
              double const (*cornerTwists)[3] = nullptr, Arr<double[3]> const* twists = nullptr);

  // Refines a grid until the surface follows the helper's function. fixedParams: a true entry keeps the initial parameters
  // of that direction. evalErr: the helper's own error. reparameterize: to parameters that compare with lengths; uvTrf then
  // maps the function's parameters to the surface's. The envelope becomes the whole domain. A failed approximation
  // leaves no valid surface.
  Err approximateFcn(HermiteSrfApproximatorHelper& helper, bool const* fixedParams = nullptr, Err* evalErr = nullptr,
                     bool reparameterize = false, TrfUV* uvTrf = nullptr);

  bool isPeriodic(int dir) const;
  Err getParams(int dir, Arr<double>& params) const;          // with the one that closes a period
  SplineSrfNode const* getSplineSrfNode(int i, int j) const;  // column i, row j; null: there is none
  Err computeBoundingBoxOfFullSurface(Outline* box) const;    // a box around the control points, not the smallest one
  // The grid of nodes, or else points and derivatives, as many in each direction as said or, below 2, as nodes.
  Err debugDraw(int count, bool drawGrid, bool fullRange) const;

  // The tangent cone where a side has shrunk to a point: its apex and a curve that its rulings lead to. generatorDir is
  // the parameter that runs along that curve; the map takes the curve's parameter to it.
  Err computeTangentConeGeneratorAtSingularPnt(double const* uv, XYZ* apex, Owner<GHermiteSpline>* generator,
                                               int* generatorDir, TrfParam* trf, bool* atStart = nullptr) const;

  void dump(ADumpContext& context) const override;
  Surface* copyVirtual(bool copyEnvelope) const override;
  Surface* copyVirtual() const override;
  void evaluate(double const* uv, double* P, double (*D1)[3] = nullptr, double (*D2)[2][3] = nullptr,
                double* N = nullptr) const override;
  SurfaceType surfaceType() const override;
  bool isParamCyclic(int index, double* period = nullptr) const override;
  bool isParallelToVec(double const* vec) const override;
  Err findSingularities(bool* found, Arr<UV>* pnts = nullptr, bool includeExtension = false) const override;
  Err getWorkingCorners(double (*corners)[2]) const override;  // the envelope, widened to hold all parameters
  Err transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) override;
  Err projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const override;
  Err getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const override;
  Err intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const override;
  Err getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool forFacets, double* steps,
                  bool* straight = nullptr) const override;
  bool addInnerVerticesForCutting(Plane const* plane, Arr<double[2]>& uvs, Arr<double[2]>& dirs) const override;
  Owner<Surface> offset(double distance, SurfaceOffsetOptions const* options, Err* err = nullptr,
                        bool* hasMap = nullptr, TrfUV* trf = nullptr) const override;
  Owner<Surface> offsetAccurateNearFace(double distance, Face const* face, SurfaceOffsetOptions const* options,
                                        bool* hasMap = nullptr, TrfUV* trf = nullptr) const override;

 protected:
  Err findSingularSilhouetteDir(double const* uv, double const* viewDir, double* uvDir) const override;
  Err projectPntToSurf_(double const* pnt, double* uv, double* dist) const override;

  // The indices of the parameters at which the spans of a point begin. Either may be null.
  void findSpanForUV(double const* uv, ParamSide side, int* spanU, int* spanV) const;

 private:
  static Owner<HermiteSurf> create_(int numU, int numV, Arr<XYZ> const& points);
  static Owner<HermiteSurf> create_(int numU, int numV, Arr<XYZ> const& points, bool periodicU, bool periodicV);
  static Owner<HermiteSurf> create_(int numU, int numV, Arr<XYZ> const& points, bool periodicU, bool periodicV,
                                    Arr<double> const& uParams, Arr<double> const& vParams,
                                    Arr<XYZ> const& endTangentsU, Arr<XYZ> const& endTangentsV,
                                    Arr<XYZ> const& cornerTwists, Arr<XYZ> const& twists);

  struct GridInput;
  Err takeParams(GridInput const& input, int dir);
  Err interpolateLines(GridInput const& input, int dir);
  void takeTwists(GridInput const& input);
  void estimateTwist(int i, int j, double* twist) const;

  Arr<double> const& getParamArr(int dir) const { return dir == 0 ? m_uParams : m_vParams; }
  static bool isNegligible(double const* vec);  // every component below 1e-9
  // Columns (0) or rows (1) of nodes.
  int getNumNodes(int dir) const { return getParamArr(dir).size() - (m_periodic[dir] ? 1 : 0); }

  // Into the period about the middle of the domain, where there is one. numU and numV: the numbers of parameters. period: 0
  // for a direction without one.
  Err adjustUVParamsForPeriodicity(double const* uv, int numU, int numV, double* adjusted,
                                   double* period = nullptr) const;
  // Whether a parameter lies, as seen in space, on the first line across a direction (0) or on the last (1).
  bool isOnEndLine(int dir, int end, double param, double const* deriv) const;
  // mixed: the derivative by u and v. Zero, after a warning: the point has no normal.
  void findSingularNormal(double const* uv, double const (*D1)[3], double const* mixed, double* N) const;

  // Whether a foot lies at a pole, but for rounding. Then it is moved there.
  bool moveOntoPole(double* uv) const;

  class Approximation;
  class ClosedSectionSearch;
  class PointProjector;
  int getMostMeshSteps(int dir, bool forFacets) const;
  bool getMeshStepOfTessGrid(double tolerance, bool forFacets, double* steps) const;
  Err getMeshStepFromDerivs(double tolerance, bool forFacets, double* steps) const;
  bool isSweptAlong(double const* vec, int dir) const;

  Err checkNodeGrid() const;  // fails unless there are nodes for all parameters, two at least in each direction
  void drawNodeGrid() const;
  void drawSamples(int count, bool fullRange) const;

  Err getParamDomain(double (*corners)[2]) const;
  // ERR_NOT_APPLICABLE: the present domain will do.
  Err getDomainForUniformizedParameterization(double (*corners)[2]) const;
  // ERR_TOPOLOGY: all is done, but the old envelope, which has no image, remains.
  Err reparameterizeForNewDomain(double const (*corners)[2], TrfUV* uvTrf);

  bool m_periodic[2] = {false, false};
  bool m_constructedOK = false;
  BigArr<SplineSrfNode> m_NodeArray;  // u fastest
  Arr<double> m_uParams;
  Arr<double> m_vParams;
};
