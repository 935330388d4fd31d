// One cell of a surface quilt.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/Objects.h"
#include "pictor/curves/GCurve.h"
#include "quilts/patches/QuiltPatchSingularity.h"
#include "quilts/patches/SurfaceAdapter.h"
#include "surfaces/Surface.h"

class ConeSurf;

// Turns quilt parameters into points: on the quilt's seed surface, on a surface of its own, or at a single singular point.
// Parameters of that surface are linear in the quilt's: u = coefU q + shiftU with q the quilt's u, or its v when the patch
// flips them, and v likewise with the other one.
class QuiltPatch : public AObject {
 public:
  A_RUNTIME(QuiltPatch, AObject)

  enum PatchType : int {
    SeedSurface = 0,
    ConstructedSurface = 1,
    PointSingularity = 2,
    PointSingularityWithBeltAndSurface = 3,  // evaluates to the point; the surface serves inversion and curves
    NonPointSingularity = 4,                 // degenerate without being one point: can't be evaluated
    UndefinedPatch = 5,
    PointSingularityWithBeltOnly = 6
  };
  static char const* const PatchTypeNames[7];

  // What a caller of an inversion knows of a quilt parameter.
  enum GuessType : int { GUESS_NONE = 0, GUESS_EXACT = 1, GUESS_APPROXIMATE = 2 };

  QuiltPatch() = default;
  QuiltPatch(QuiltPatch const&) = delete;
  ~QuiltPatch() override;

  Surface const* getSurface() const { return m_oSurf.get(); }  // this and the next two may be null
  SurfaceAdapter const* getSurfAdapter() const { return m_oAdapter.get(); }
  GCurve const* getBeltCurve() const { return m_oBeltCurve.get(); }
  Arr<QuiltPatchSingularity> const& getSingularities() const { return m_singularities; }
  PatchType getPatchType() const { return m_patchType; }
  int getEvalPointId() const { return m_evaluPntId; }
  bool hasGeometry() const { return m_patchType < PointSingularity; }

  // Each of these puts the patch into one kind and drops all that it held.
  void reset();
  void setAsSeed();
  void setAsNonPointSingularity();
  void setAsPointSingularity(int evaluPntId, double const* pnt);
  // Keeps a copy of the surface, and the adapter itself, which may be null.
  void setAsConstructed(Surface const* surface, SurfaceAdapter* adapter, double coefU, double coefV, double shiftU,
                        double shiftV, bool uvFlipped);
  // Takes the surface out of its owner.
  void setAsPointWithBeltAndSurface(Owner<Surface>& surface, double const* pnt, int evaluPntId, double coefU,
                                    double coefV, double shiftU, double shiftV, bool uvFlipped);
  // The belt is a line from the point, along which the quilt parameter varIdx runs from t0 to t1; the other has one value.
  void setAsPointWithBeltOnly(double const* pnt, double const* dir, int evaluPntId, int varIdx, double constValue,
                              double t0, double t1);
  // The apex patch on the other nappe of a cone.
  void setReverseConeAsPointWithBeltAndSurface(ConeSurf const& cone, double coefV, double shiftV, int evaluPntId);
  void setAs(QuiltPatch const& other);

  void addSingularity(QuiltPatchSingularity const& singularity);  // a copy; one per point
  void flipMySurface();                                           // reverses the orientation of the patch's own surface

  // The linear map that takes s0 to c0 and s1 to c1.
  static void findCoefs(double s0, double s1, double& coef, double& shift, double c0, double c1);

  // The stand-alone singularity with that id, or null.
  QuiltPatchSingularity const* getSingulDesc(int evaluPntId) const;
  // The id of the singularity at these quilt parameters, NO_SINGULARITY or SINGULARITY_WITHOUT_POINT.
  int getSingulIdForUV(double const* uv) const;

  // The point at quilt parameters, and on request the normal, which is zero at singular points. singulId as above;
  // ERR_NO_SINGLE_POINT goes with SINGULARITY_WITHOUT_POINT.
  Err evaluateUVp(Surface const* seed, double const* uv, double* pnt, int& singulId, double* normal) const;

  // The quilt parameters of a point and its foot on the patch's surface or belt; one of the two outputs may be null.
  // ERR_FAR_POINT beyond the tolerance, ERR_SINGULAR at a stand-alone singularity, where the parameters are given.
  Err findUvForPnt(Surface const* seed, double const* pnt, double* uv, double* projPnt, GuessType guessTypeU,
                   double guessU, GuessType guessTypeV, double guessV, Surface const** usedSurf, double tol,
                   OwnerArr<GNode>* dbg) const;
  Err findUvForPnt(Surface const* seed, double const* pnt, double* uv, double* projPnt, Surface const** usedSurf,
                   double tol, OwnerArr<GNode>* dbg) const;

  // A box of quilt parameters, low and high corner, in the parameters of the patch's surface.
  void translateIntoPatchUV(double const (*box)[2], Envelope& out) const;

  // The curve on which the quilt parameter varIdx runs from t0 to t1. flipped: against the surface's own parameter.
  Err createIsoParametricCurve(Owner<GCurve>& curve, Surface const* seed, int varIdx, double t0, double t1,
                               double isoValue, bool* flipped) const;
  // The same along the line a·u + b·v + c = 0 of quilt parameters.
  Err createLinearParametricCurve(Owner<GCurve>& curve, Surface const* seed, int idx, double t0, double t1, double a,
                                  double b, double c) const;

  void dump(ADumpContext& context) const override;
  // Evaluates the corners and the middles of the sides of a box of quilt parameters.
  void dumpCorners(ADumpContext& context, Surface const* seed, double umin, double vmin, double umax, double vmax,
                   bool withNormal) const;

  // Either of the geometry and the node array may be null.
  Err generateDebugGraphicsForFaces(Surface const* seed, double const (*box)[2], int faceNumber, Geometry* geometry,
                                    OwnerArr<GNode>* nodes) const;
  Err generatePatchBoundaries(Surface const* seed, double umin, double vmin, double umax, double vmax,
                              OwnerArr<GNode>* nodes) const;
  Err generateAdditionalDebugGraphicsForBoundaries(OwnerArr<GNode>* nodes) const;

 private:
  struct Inversion;

  bool getUvFlip() const { return m_uvFlipped; }
  void dropContents();
  void setCoefs(double coefU, double coefV, double shiftU, double shiftV, bool uvFlipped);
  QuiltPatchSingularity const* findSingularityAt(double const* uv) const;  // the last one on whose line uv lies
  UV toPatchUV(double const* quiltUV) const;
  int toPatchIdx(int quiltIdx) const { return m_uvFlipped ? 1 - quiltIdx : quiltIdx; }  // the parameter that it drives
  Err evaluateOnSurface(Surface const* seed, double const* uv, double* pnt, int& singulId, double* normal) const;
  Err evaluateOnAdapter(Surface const& surface, UV const& uv, double* pnt, int& singulId, double* normal) const;
  Err createIsoCurveOnSurface(Owner<GCurve>& curve, Surface const* surface, int varIdx, double t0, double t1,
                              double isoValue, bool* flipped) const;
  void createBeltPiece(Owner<GCurve>& curve, int varIdx, double t0, double t1, bool* flipped) const;
  void dumpSurface(ADumpContext& context) const;
  void dumpSingularities(ADumpContext& context) const;

  double m_uvEvaluPnt[3] = {0, 0, 0};  // in space: what a point singularity evaluates to
  double m_coefU = 0;
  double m_coefV = 0;
  double m_shiftU = 0;
  double m_shiftV = 0;
  int m_evaluPntId = -1;
  PatchType m_patchType = UndefinedPatch;
  bool m_uvFlipped = false;
  Arr<QuiltPatchSingularity> m_singularities;  // lines of the cell that collapse on their own
  Owner<Surface> m_oSurf;
  Owner<SurfaceAdapter> m_oAdapter;
  Owner<GCurve> m_oBeltCurve;
};
