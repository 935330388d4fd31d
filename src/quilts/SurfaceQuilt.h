// A surface continued beyond its own bounds, patch by patch.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/Objects.h"
#include "pictor/curves/PolycurveFunctions.h"
#include "quilts/patches/QuiltPatch.h"

class QuiltPatchCurve;
class QuiltPatchIsoCurve;
class SurfaceQuiltLoop;

// Divides a box of parameters into a grid of patches. Column iu covers u from divider iu to the next, row iv covers v likewise.
// The base patches lie on the seed surface's own working area, the others extend it towards the requested box. Every point of
// space into which a patch or a side of one collapses has an id, 0 and up. An axis is 0 for u and 1 for v.
//
// A quilt that was made is only read: constant operations are safe on several threads.
class SurfaceQuilt : public AObject {
 public:
  A_RUNTIME(SurfaceQuilt, AObject)

  explicit SurfaceQuilt(Surface const* seed);  // keeps a copy; the quilt is unset
  SurfaceQuilt(SurfaceQuilt const&) = delete;
  ~SurfaceQuilt() override;

  // Makes the quilt, or makes it anew. The belts are the parameters of the iso-lines by which free-form seeds are split; they
  // should lie on the seed. After a failure the quilt is unset, or as it was when the seed itself is at fault. Debug graphics may
  // be null.
  Err quiltForEnvelope(Envelope const& envRequest, double beltU, double beltV, bool olderAlgorithms,
                       OwnerArr<GNode>* debugGraphics, bool debugFlag, bool debugFlag2);
  // Whether the patches fit together: always ERR_SUCCESS, the verdict is `valid`. Neighbours are compared at some places of
  // their common side, 0 for none. A negative tolerance means 1e-5.
  Err validateQuilt(bool& valid, int samplesPerEdge, double tol, OwnerArr<GNode>* debugGraphics) const;

  bool isSet() const { return m_isSet; }
  bool isUcompressed() const { return m_isUcompressed; }  // all columns of a row share one patch
  Surface const* getSeedSurface() const { return m_isSet ? m_oSeedSurf.get() : nullptr; }
  Arr<double> const& getDividers(int axis) const { return axis == 0 ? m_dividersU : m_dividersV; }
  Err getAxisRange(int axis, double& first, double& last) const;
  // The index of the first (0) or the last base column or row.
  int getBaseRange(int axis, int end) const { return (end == 0 ? m_basePatchUv0 : m_basePatchUv1)[axis == 0 ? 0 : 1]; }
  bool isBasePatchByIdx(int iu, int iv) const;
  int makeNewUvEvaluPntId() { return m_uvEvaluPntCounter++; }
  int getNumberOfUvEvaluPnts() const { return m_uvEvaluPntCounter; }

  QuiltPatch const* getPatchByIndices(int iu, int iv) const;  // null, with a warning, outside the grid
  // The column or row that holds a value. -1 above the quilt, -2 below it, -3 no usable grid.
  int getRowColumnIdxForParam(int axis, double t) const;
  Err getPatchIdxsForUvRange(int axis, double t0, double t1, int& i0, int& i1) const;
  // The columns or rows around the base patches that hold patches with a surface.
  Err getPatchIdxsWithGeomRange(int axis, int& i0, int& i1) const;
  bool pushUvIntoEnvelope(double* uv) const;  // true when that changed them
  Err setAsBaseEnvelope(Envelope& env) const;
  int getSingulIdForUV(double const* uv) const;  // as that of a patch

  // The point at quilt parameters, ERR_OUTSIDE beyond the quilt. The normal may be null; at a singular point it is zero, or on
  // request that of the surface close by. singulId as that of a patch.
  Err evaluateUVq(double const* uv, double* pnt, int& singulId, double* normal, bool approximateNormal) const;

  // The quilt parameters, within an envelope, of the part of the quilt inside a box.
  Err findUvEnvelopeForBBox(Outline const& box, Envelope const& in, Envelope& out) const;

  // Curves on which the parameter varIdx varies over an ascending range while the other has one value, a piece for each patch.
  // A belt must cross the base patches.
  Err setIsoParametricPolyCurve(int varIdx, double const* range, double isoValue, OwnerArr<QuiltPatchIsoCurve>& chain,
                                bool asBelt, OwnerArr<GNode>* debugGraphics) const;
  // The same from the quilt's border to a value, or (post) from there to the border. The range used may be null.
  Err setIsoParametricPrePostPolyCurves(int varIdx, bool post, double value, double isoValue,
                                        OwnerArr<QuiltPatchIsoCurve>& chain, double* usedRange,
                                        OwnerArr<GNode>* debugGraphics) const;
  // The curve above the line a·u + b·v + c = 0 where the parameter idx runs from t0 to t1. includeSingular: also on patches
  // that are no surface. `singular`, which may be null, tells that the curve is incomplete for a singularity.
  Err createLinearParametricPolyCurve(OwnerArr<QuiltPatchCurve>& chain, int idx, double t0, double t1, double a,
                                      double b, double c, bool includeSingular, bool* singular) const;
  // The same across the whole quilt. With seedPieceIdx the base patches give one piece on the seed, whose index it receives. The
  // angle, UNSET_DOUBLE for none, says in which direction the curve runs.
  Err createSpanningLinearParametricPolyCurve(OwnerArr<QuiltPatchCurve>& chain, double a, double b, double c,
                                              int* seedPieceIdx, double directionAngle) const;
  Err convertPatchCurvesToQuiltLoop(OwnerArr<QuiltPatchCurve>& chain,
                                    SurfaceQuiltLoop& loop) const;  // takes the curves
  // The quilt parameter `index` of places on an iso-parametric chain, within the interval.
  Err translatePartitionsIntoUVs(OwnerArr<QuiltPatchIsoCurve> const& pieces, Arr<PolycurveParam> const& partitions,
                                 int index, double low, double high, Arr<double>& out) const;

  void dump(ADumpContext& context) const override;
  static void dumpDouble(ADumpContext& context, double value);

  // skipBase: only what extends the seed.
  Err generateDebugGraphicsForFaces(Geometry* geometry, OwnerArr<GNode>* nodes) const;
  Err generateDebugGraphicsForPatchBoundaries(OwnerArr<GNode>* nodes, bool skipBase) const;
  Err generateDebugGraphicsForGrid(OwnerArr<GNode>* nodes, double a, double b, double c, bool skipBase) const;
  Err generateDebugGraphicsForBelt(OwnerArr<GCurve>* curves, int varIdx, double t0, double t1, double constValue) const;
  Err generateGlobeLikeDebugGraphics(Envelope const& env, int linesPerDirection, OwnerArr<GNode>* nodes) const;

 private:
  friend class GenericQuilter;
  friend class GenericQuilter2010;
  friend struct SampleQuilt;  // lets tests lay out patches by hand

  SurfaceQuilt() = default;

  // The quilters. Each writes the dividers, the patches, the base range, and takes ids for its singular points; the quilt is set
  // afterwards, when it has proved valid. Corners: the seed's working area, low and high.
  Err quiltPlane();
  Err quiltRotationSurfacesForEnvelope();
  Err quiltPointPlusCurveRuledSurfForEnvelope(OwnerArr<GNode>* debugGraphics);
  Err quiltForGenericSurf(double beltU, double beltV, bool olderAlgorithms, OwnerArr<GNode>* debugGraphics,
                          bool debugFlag, bool debugFlag2);
  Err quiltGenericWithTwoOppositeSinguls(double beltU, double beltV, double const (*corners)[2],
                                         OwnerArr<GNode>* debugGraphics, bool debugFlag);
  Err quiltForCurveCurveRuledSurf2010(double const (*corners)[2], OwnerArr<GNode>* debugGraphics, bool debugFlag);
  Err quiltForGenericSurf2010(OwnerArr<GNode>* debugGraphics, bool debugFlag);
  Err quiltTwoCurveWithOneCoincidingEndRuledSurfForEnvelope2010(int meetingEnd, OwnerArr<GNode>* debugGraphics,
                                                                bool debugFlag);
  Err quiltTwoCurveWithTwoCoincidingEndsRuledSurfForEnvelope2010(OwnerArr<GNode>* debugGraphics, bool debugFlag);
  void quiltSeedAlone(double const (*corners)[2]);
  void turnPatchesToSeedSide();  // for patches whose u and v run like the seed's

  struct Request;  // what quiltForEnvelope was asked for
  void resetForRequest(Request const& request);
  Err quiltSeed(Request const& request);
  Err quiltRuledSurf(Request const& request);
  Err quiltHermiteSurf(Request const& request);

  Err layOutColumnsAboutAxis(double startAngle, double endAngle);
  Err quiltCylinder();
  Err quiltCone(double seedStart);
  Err quiltSurfRev();
  // a is the axis from pole to pole.
  void layOutBetweenPoles(int a, double const (*corners)[2], double belt, int const (&wingSizes)[2]);
  void fillBetweenPoles(int a, QuiltPatchSingularity const (&singularities)[2]);

  QuiltPatch const* getPatchForUV(double const* uv, int* iu, int* iv) const;
  int getNumPatches(int axis) const { return std::max(getDividers(axis).size() - 1, 0); }
  int getPatchIdx(int iu, int iv) const;             // -1 outside the grid
  bool isBaseRangeInGrid(int axis) const;            // not so on a quilt that is half made or damaged
  bool hasGeometryOnLine(int axis, int line) const;  // within the base range of the other axis
  void approximateNormal(double const* uv, int iu, int iv, int singulId, double* normal) const;
  // False: nothing was found along that axis.
  bool approximateNormalAcross(int axis, double const* uv, int iu, int iv, int singulId, double* normal) const;
  void dumpDividers(ADumpContext& context, char axisName, Arr<double> const& dividers) const;
  void dumpPatches(ADumpContext& context) const;

  QuiltPatch const* getPatchToDraw(int iu, int iv, bool skipBase) const;
  void drawIsoLine(int constIdx, double value, bool skipBase, OwnerArr<GNode>& nodes) const;
  void drawSlantedLine(double a, double b, double c, bool skipBase, OwnerArr<GNode>& nodes) const;
  void drawGlobeLines(int constIdx, double const (&box)[2][2], int count, OwnerArr<GNode>& nodes) const;

  bool validateGrid() const;
  bool validateSingularities() const;
  bool validateGridPoint(double const* uv, int iu, int iv, double tol, OwnerArr<GNode>* debugGraphics) const;
  bool validateSharedEdges(int samplesPerEdge, double tol) const;

  int getPatchIdxForIsoValue(int constIdx, double value) const;
  Err appendIsoPiece(int varIdx, double const (&range)[2], double isoValue, int const (&patchIdxs)[2],
                     OwnerArr<QuiltPatchIsoCurve>& chain, bool asBelt) const;

  // Pieces on the line where idx runs over an ascending interval, appended to the chain.
  Err createLinearParametricPolyCurveInRange(OwnerArr<QuiltPatchCurve>& chain, double a, double b, double c, int idx,
                                             double low, double high, bool includeSingular, bool* singular) const;
  struct ParamLine;
  struct SingularPatches;
  // The line's piece in patch i along its parameter and k along the other one; then all its pieces for one i.
  Err appendLinearPiece(ParamLine const& line, int i, int k, double t0, double t1,
                        SingularPatches const& singularPatches, OwnerArr<QuiltPatchCurve>& chain) const;
  Err appendObliquePieces(ParamLine const& line, int i, double t0, double t1, SingularPatches const& singularPatches,
                          OwnerArr<QuiltPatchCurve>& chain) const;
  Err fillSpanningChain(ParamLine const& line, double low, double high, OwnerArr<QuiltPatchCurve>& chain,
                        int* seedPieceIdx) const;

  Err growEnvelopeTowardsBox(int axis, Outline const& box, Envelope const& start, Envelope& out) const;
  double findReachOfBox(int axis, double bound, double border, double const (&across)[2], Outline const& box) const;
  // False: there is no telling.
  bool isoLineMeetsBox(int constIdx, double value, double const (&range)[2], Outline const& box, bool& isHit) const;

  Envelope m_envRequest;  // grown to hold the seed's working area
  int m_basePatchUv0[2] = {-1, -1};
  int m_basePatchUv1[2] = {-1, -1};
  int m_uvEvaluPntCounter = 0;
  bool m_isSet = false;  // made and found valid
  bool m_isUcompressed = false;
  Owner<Surface> m_oSeedSurf;
  OwnerArr<QuiltPatch> m_patches;  // row after row; one a row when u-compressed
  Arr<double> m_dividersU;
  Arr<double> m_dividersV;
};
