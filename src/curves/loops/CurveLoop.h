// Chains of curves: profiles, boundaries, paths.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/Objects.h"
#include "curves/loops/OpenFlagValidationType.h"
#include "pictor/curves/GCurve.h"

class CurveLoop;
class CurveLoopIter;
class Plane;
class SplitCurveTagGenerator;
class Surface;
class TrimCurvesOptions;

// Walks the curves of a loop for reading. The loop must outlive the iterator and stay as it is.
//
// Two ways: `data`, `increment` and `isDone`; or `moveNext` before every `getCurrent`, which hands out copies.
class CurveLoopCIter {
 public:
  explicit CurveLoopCIter(CurveLoop const& loop) : m_loop(&loop) {}
  explicit CurveLoopCIter(int index) : m_index(index) {}  // a place without a loop
  CurveLoopCIter(CurveLoopCIter const& other) : m_index(other.m_index), m_loop(other.m_loop) {}  // not started
  CurveLoopCIter(CurveLoopIter const& other);
  CurveLoopCIter& operator=(CurveLoopCIter const& other) = default;
  Owner<CurveLoopCIter> copy() const { return Owner<CurveLoopCIter>(new CurveLoopCIter(*this)); }
  void init(CurveLoop const* loop);

  GCurve const* data() const;  // only while not done
  void increment() { ++m_index; }
  bool isDone() const;
  bool isLast() const;

  bool moveNext();
  Owner<GCurve> getCurrent() const;  // with its tag
  void reset();

  CurveLoop const* getCurveLoop() const { return m_loop; }
  int getIndex() const { return m_index; }
  void setIndex(int index) { m_index = index; }
  bool getHasIterationStarted() const { return m_iterationStarted; }
  void setHasIterationStarted(bool started) { m_iterationStarted = started; }

 private:
  bool moveNext_();
  Owner<GCurve> getCurrent_() const;
  void reset_();

  int m_index = 0;
  CurveLoop const* m_loop = nullptr;
  bool m_iterationStarted = false;
};

// The same for changing the curves.
class CurveLoopIter {
 public:
  explicit CurveLoopIter(CurveLoop const& loop) : m_loop(&loop) {}
  explicit CurveLoopIter(int index = 0) : m_index(index) {}
  void init(CurveLoop const* loop);

  GCurve* data() const;  // only while not done
  void increment() { ++m_index; }
  bool isDone() const;
  bool isLast() const;

 private:
  friend class CurveLoop;
  friend class CurveLoopCIter;

  int m_index = 0;
  CurveLoop const* m_loop = nullptr;
};

// The key to a loop's open flag, for code that knows from its construction whether the chain closes.
class CurveLoopOpenFlagSettingAccessor {
  friend class CurveLoop;
  friend class CurveLoopCloser;
  CurveLoopOpenFlagSettingAccessor() {}
};

// Curves in the order and the direction in which the chain runs through them, each starting where the one before ends. The
// loop owns them.
//
// The open flag is stored: it stays as it is when curves come, go or change, until `updateOpenStatus` is called.
class CurveLoop : public AObject, public ReferenceableClass {
  A_RUNTIME(CurveLoop, AObject)

 public:
  CurveLoop();  // open
  explicit CurveLoop(bool open) : m_open(open) {}
  ~CurveLoop() override;
  CurveLoop(CurveLoop const&) = delete;
  CurveLoop& operator=(CurveLoop const&) = delete;

  // Copies of the curves, which must follow each other.
  static Owner<CurveLoop> create(Arr<GCurve const*> const& curves);
  static Owner<CurveLoop> createViaCopy(CurveLoop const& other);
  static Owner<CurveLoop> createViaTransform(CurveLoop const& other, Trf const& transform);
  // A positive distance lies to the right of the loop, seen against the normal. Parts that are too narrow for it drop out.
  // InvalidOperationException: the curves don't come together again in one loop.
  static Owner<CurveLoop> createViaOffset(CurveLoop const& other, double offsetDist, XYZ const& normal);
  // The outline of a strip that has the open chain or the curve in its middle. It runs counter-clockwise about the normal.
  // Each curve needs a tag of its own: otherwise the outline can't be extruded.
  // InvalidOperationException: it would cross itself, or there is no room for a side.
  static Owner<CurveLoop> createViaThicken(CurveLoop* curveLoop, double thickness, XYZ const& normal);
  static Owner<CurveLoop> createViaThicken(GCurve* pCurve, double thickness, XYZ const& normal);

  Owner<CurveLoop> copy(bool keepTags) const;
  Owner<CurveLoop> transformLoop(Trf const& trf) const;  // a copy with tags; null on failure

  void dump(ADumpContext& context) const override;
  void dump(ADumpContext& context, bool brief, bool withoutAddress) const;

  // --- The curves

  int numCurves() const { return m_curves.size(); }
  Arr<Owner<GCurve>> const& getCurves() const { return m_curves; }
  GCurve* first() { return m_curves.empty() ? nullptr : m_curves.front().get(); }
  GCurve const* first() const { return m_curves.empty() ? nullptr : m_curves.front().get(); }
  GCurve* last() { return m_curves.empty() ? nullptr : m_curves.back().get(); }
  GCurve const* last() const { return m_curves.empty() ? nullptr : m_curves.back().get(); }
  void getCurveArray(Arr<GCurve const*>* out) const;
  GCurve const* getCurveWithTag(int tag) const;  // the first one
  Arr<GCurve const*> getCurvesWithTag(int tag) const;
  Arr<int> getTags() const;
  CurveLoopCIter* initIter(CurveLoopCIter* it) const;
  CurveLoopIter* initIter(CurveLoopIter* it) const;
  CurveLoopCIter getCurveLoopIterator();

  // All that adds a curve takes it over, keeps its tag and clears its style.
  void append(GCurve* curve);
  void appendOwned(Owner<GCurve> curve) { append(curve.release()); }
  GCurve* appendCopy(GCurve const* curve);
  void appendCopyWithValidation(GCurve const* curve);  // refused when it doesn't start where the last one ends
  // A curve whose neighbour isn't in the loop is deleted.
  void insertAfter(GCurve* curve, GCurve const* existing);
  void insertBefore(GCurve* curve, GCurve const* existing);
  void insertOwnedAfter(Owner<GCurve> curve, GCurve const* existing) { insertAfter(curve.release(), existing); }
  void insertOwnedBefore(Owner<GCurve> curve, GCurve const* existing) { insertBefore(curve.release(), existing); }

  // Null when it isn't there. The iterator then stands on the curve that followed.
  Owner<GCurve> removeCurveFromLoop(GCurve const* curve);
  Owner<GCurve> removeCurveFromLoop(CurveLoopCIter const& it);
  Owner<GCurve> removeCurveFromLoop(CurveLoopIter const& it);
  void relinquishCurves(OwnerArr<GCurve>& out);  // leaves an open loop without curves

  // Copies take the place of the present curves and stay even if they don't follow each other, which is a failure.
  Err setCurveArray(Arr<GCurve const*> const& curves);
  Err setCurveArray(OwnerArr<GCurve> const& curves);

  void flip();  // runs through the same points backwards
  void move(double const* offset);
  void transform(Trf const& transform);
  Err transformImpl(Trf const& trf);  // curves before the one that failed stay transformed

  // --- Continuity and closure

  bool isOpen() const;
  void setIsOpen(CurveLoopOpenFlagSettingAccessor, bool open) { m_open = open; }
  void updateOpenStatus(TessEpsCntrl const& tols);

  // No tolerances: the default ones.
  bool isValid(TessEpsCntrl const* tols, OpenFlagValidationType type) const;
  bool isContinuousWithinTolerance(double tol, OpenFlagValidationType type, bool* isClosed = nullptr) const;

  // Continuous: no gap but the one that leaves the chain open. Open: a gap anywhere. Gap i lies before curve i, so that
  // gap 0 is the one between the last curve and the first. One of the outputs at least.
  Err computeContinuityAndClosure(bool* isContinuous, bool* isOpen, Arr<int>* gapIndices = nullptr) const;
  template <class CurvePointer>
  static Err computeContinuityAndClosureOfCurveArrayForTol(Arr<CurvePointer> const& curves, double tol,
                                                           bool* isContinuous, bool* isOpen, Arr<int>* gapIndices);
  static double getGapTol();

  // Whether curves meet that don't follow each other; without allPairs only curves with one other between them are tested.
  bool checkNotNbrsIntersect(bool allPairs) const;

  // --- Orientation, plane and measures

  bool isCounterclockwise(XYZ const& normal) const;
  // Seen against the normal; false for an open loop.
  bool isCCW(double const* normal, TessEpsCntrl const& tols, bool* degenerate = nullptr) const;
  // With strata also curves count that leave the span by less than the tolerance at every step, but by more in total.
  Err findAffineSpan(AffineSpan& span, TessEpsCntrl const* tols, bool useStrata) const;
  // ERR_NOT_APPLICABLE: the loop isn't planar. Degenerate: it is straight, and the plane is one of many.
  Err getPlane(Plane* plane, TessEpsCntrl const* tols, bool* isDegenerate, bool useStrata) const;
  bool hasPlane() const;
  Owner<Plane> getCurveLoopPlane() const;
  Err getCentroid(double* centroid) const;  // the average of the vertices
  // The corners are the parameters of two opposite ones.
  bool isRectangular(Surface const& surface, double (*corners)[2]) const;
  bool isCurveLoopRectangular(Plane const& plane) const;
  // Along the plane's x and y directions.
  double getRectangularWidth(Plane const& plane) const;
  double getRectangularHeight(Plane const& plane) const;
  double exactLengthSlowlyComputed() const;

  // --- Repair and construction

  // Bounds each curve where the next one begins. ERR_SINGULAR: one curve is left, ERR_ALL_REMOVED: none; both mean that the
  // loop vanished. With cleanUp detours and stretches that run to and fro are taken out as well.
  Err trimCurvesToNbrs(TrimCurvesOptions const& options, OwnerArr<GCurve>* removed, bool cleanUp);

  // An outline of the given width around an open chain, offset about the unit vector, or moved along it without useOffset.
  // Not centred, the chain itself is one of the sides. Of a curve with tag t, 4t and 4t + 1 are the caps at its start and end,
  // 4t + 2 and 4t + 3 the sides to its left and right.
  static Err thickenOpenCurves(CurveLoop const* loop, Owner<CurveLoop>* out, double width, double const* unitVec,
                               bool centred, bool useOffset, double const* capDir = nullptr);
  static Err thickenCurve(GCurve const* curve, Owner<CurveLoop>* out, double width, double const* unitVec, bool centred,
                          bool useOffset, double const* capDir = nullptr);

  // Joins neighbours that are pieces of one line or circle.
  Err aggregateAdjacentCurves(TessEpsCntrl const& tols);
  // ERR_NOT_APPLICABLE: the ends of a curve are equally near.
  Err flipCurvesToMakeContinuous(bool updateOpenFlag, bool* anyFlipped = nullptr);
  Err shiftCurves(int shift, bool allowOpenLoop);  // curve i becomes curve i + shift
  bool removeShortCurvesFromLoop();                // true: none is left

  Err splitIfClosedSingleCurveLoop(SplitCurveTagGenerator* tagGenerator, bool allowDegenerate);
  Err makeSurface(Owner<Surface>* surface, TessEpsCntrl const* tols, bool useStrata) const;

 private:
  friend class CurveLoopTrimmer;

  void constructor_() { m_open = true; }
  static Owner<CurveLoop> create_(Arr<GCurve const*> const& curves);
  static Owner<CurveLoop> createViaCopy_(CurveLoop const& other);
  static Owner<CurveLoop> createViaTransform_(CurveLoop const& other, Trf const& transform);
  static Owner<CurveLoop> createViaOffset_(CurveLoop const& other, double offsetDist, XYZ const& normal);
  static Owner<CurveLoop> createViaThicken_(CurveLoop* curveLoop, double thickness, XYZ const& normal);
  static Owner<CurveLoop> createViaThicken_(GCurve* pCurve, double thickness, XYZ const& normal);
  GCurve* appendCopy_(GCurve const* curve);
  void appendCopyWithValidation_(GCurve const* curve);
  void flip_();
  void transform_(Trf const& transform);
  CurveLoopCIter getCurveLoopIterator_() { return CurveLoopCIter(*this); }
  bool isOpen_() const { return m_open; }
  bool isCounterclockwise_(XYZ const& normal) const;
  bool areCurvesAppropriateForCounterclockwiseDetermination_() const;
  bool hasPlane_() const;
  Owner<Plane> getCurveLoopPlane_() const;
  bool isCurveLoopRectangular_(Plane const& plane) const;
  double getRectangularWidth_(Plane const& plane) const;
  double getRectangularHeight_(Plane const& plane) const;
  double exactLengthSlowlyComputed_() const;

  int find(GCurve const* curve) const;
  Owner<GCurve> removeCurveAt(CurveLoop const* loop, int index);
  Err computeContinuityAndClosureForTol(double tol, bool* isContinuous, bool* isOpen, Arr<int>* gapIndices) const;
  static Err computeCurveClosureInfo(GCurve const* curve, double tol, bool* isOpen, bool* isSmooth, bool* isDegenerate);
  Err removeOverlaps(TrimCurvesOptions const& options, OwnerArr<GCurve>& removed, bool* leavesShortCurve);

  bool m_open = true;
  Arr<Owner<GCurve>> m_curves;
};
