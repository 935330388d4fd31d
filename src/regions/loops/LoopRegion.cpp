/*
 * Keeps closed curve loops on one plane, together with their envelope in the plane's coordinates
 * and a remembered verdict on their validity. Loops come in through addLoop(), which brings each
 * curve onto the plane, or from another region; two can be joined or one split at a narrow place.
 * These edits only drop the verdict, and isValid() or validateAndNormalizeLoopOrder() forms it
 * again when asked. Polygons derived from the loops are a separate cache, emptied when loops are
 * added, removed or regrouped and again when the region is found valid.
 */
#include "regions/loops/LoopRegion.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/projection/CurveProjection.h"
#include "regions/loops/PlanarCurveEnvelope.h"

static char const A_SOURCE[] = "LoopRegion";

A_CLASS(LoopRegion, ADDTable{8,
                             5,
                             {A_FIELD(LoopRegion, m_loops), A_FIELD(LoopRegion, m_plane), A_FIELD(LoopRegion, m_envlp),
                              A_FIELD(LoopRegion, m_valid), A_FIELD(LoopRegion, m_validated)}})

LoopRegion::LoopRegion(Plane const& plane) { m_plane.assign(plane, /*copyEnvelope=*/false); }
LoopRegion::LoopRegion(XYZ const& origin, XYZ const& normal) : m_plane(normal, origin) {}
LoopRegion::~LoopRegion() = default;

// The verdict is dropped when the pointer is handed out, not when the loop is changed. A change
// made through it after a later validation goes unnoticed, so fetch the pointer again for each
// edit.
CurveLoop* LoopRegion::getLoopFW(int i) {
  m_validated = false;
  return isLoopIdx(i) ? m_loops[i] : nullptr;
}

// Returns -1 for a loop that isn't here and also for null, even if a slot of the list is empty.
int LoopRegion::findLoop(CurveLoop const* loop) const {
  int i = m_loops.size() - 1;
  while (i >= 0 && (!loop || m_loops[i] != loop)) --i;
  return i;
}

void LoopRegion::noteEdit() {
  m_validated = false;
  m_polygonRegions.clear();
}

Err LoopRegion::addLoop(Owner<CurveLoop> loop) {
  A_REQUIRE(loop, ERR_FAILURE);
  if (loop->isOpen()) return A_FAIL(ERR_FAILURE, 8, "Trying to add open CurveLoop to LoopRegion");
  m_validated = false;
  // Replacing a curve by its projection keeps the count and the position, so the index stays right
  // while the loop is being changed.
  for (int i = 0; i < loop->numCurves(); ++i)
    if (loop->getCurves()[i])
      if (Err const err = putCurveOnPlane(*loop, i)) return err;
  m_loops.append(std::move(loop));
  m_polygonRegions.clear();
  return ERR_SUCCESS;
}

// A curve that isn't planar is replaced by its projection; a planar one is moved along the normal
// until its start lies on the plane.
Err LoopRegion::putCurveOnPlane(CurveLoop& loop, int i) {
  GCurve* const curve = loop.getCurves()[i].get();
  Envelope envelope;
  Err const planarity = computePlanarCurveEnvelope(curve, envelope, &m_plane);
  // ERR_NOT_PLANAR isn't a failure here: the envelope is used in that case too, and the curve is
  // projected below.
  if (planarity && planarity != ERR_NOT_PLANAR) return A_FAIL(ERR_FAILURE, 8, "Failed to compute curve envelope");
  m_envlp.updateEnvelopeForEnv(envelope);

  if (planarity == ERR_NOT_PLANAR) {
    A_WARN(5, "Adding a non-planar curve to LoopRegion.");
    Owner<GCurve> projection = projectCurveOnToPlane(curve, m_plane, /*arcsOnly=*/false);
    if (!projection) return A_FAIL(ERR_FAILURE, 8, "Failed to make planar LoopRegion.");
    // The projection is a new curve, so it must be given the tag by which the old one was known.
    projection->setTag(curve->getTag());
    // The old curve marks the place, so the new one goes in first. Removing it gives up its
    // ownership and ends its life; `curve` must not be used after that.
    loop.insertOwnedAfter(std::move(projection), curve);
    loop.removeCurveFromLoop(curve);
    return ERR_SUCCESS;
  }
  // Only the start point is measured. On the plane z = 0 a curve that starts at z = 2 is moved by
  // (0, 0, -2).
  XYZ start, toPlane;
  curve->evaluate(/*normalized=*/true, 0, start);
  vecDecompose(m_plane.getOrigin() - start, m_plane.getNorm(), toPlane);
  return toPlane.isZero() ? ERR_SUCCESS : curve->move(toPlane);
}

void LoopRegion::removeAllLoops(OwnerArr<CurveLoop>* out) {
  // The caller's array loses what it held and takes over the loops; the clear() further down then
  // finds nothing to delete.
  if (out) {
    out->clear();
    out->swap(m_loops);
  }
  m_loops.clear();
  m_envlp.unset();
  noteEdit();
}

void LoopRegion::takeOverLoopRegion(LoopRegion* other) {
  if (!other) return;
  m_validated = false;
  XYZ const normal = m_plane.getNorm();
  // With tilted planes the other region keeps its loops and nothing is moved.
  if (!almostEqual(normal, other->m_plane.getNorm())) {
    A_WARN(8, "Trying to take over a tilted LoopRegion");
    return;
  }
  XYZ const shift = other->m_plane.getOrigin() - m_plane.getOrigin();
  XYZ height;
  vecDecompose(shift, normal, height);
  // If the axes agree and there is no height between the planes, the curves already lie on this
  // plane and their coordinates differ only by a shift.
  bool const hasSameAxes = almostEqual(m_plane.getXDir(), other->m_plane.getXDir()) &&
                           almostEqual(m_plane.getYDir(), other->m_plane.getYDir()) && height.isZero();

  OwnerArr<CurveLoop> loops;
  loops.swap(other->m_loops);
  other->noteEdit();
  // The other envelope is still there, since noteEdit() leaves it alone. Its two corners are
  // shifted by the distance of the origins: with the other origin at (3, 1) in this plane, a
  // corner at (0, 0) counts as (3, 1). In the other case addLoop() extends the envelope itself.
  if (hasSameAxes && other->m_envlp.isSet()) {
    UV const shiftUV(vecDot(shift, m_plane.getXDir()), vecDot(shift, m_plane.getYDir()));
    for (int i = 0; i < 2; ++i) m_envlp.updateEnvelopeForPnt(UV(other->m_envlp[i]) + shiftUV);
  }
  for (int i = 0; i < loops.size(); ++i) {
    Owner<CurveLoop> loop(loops.release(i));
    if (hasSameAxes)
      m_loops.append(std::move(loop));
    else
      (void)addLoop(std::move(loop));
  }
  m_polygonRegions.clear();
}

// Starts from nothing, because adding loops can only widen the envelope. A curve whose envelope
// can't be computed is left out, and the warning comes only if none could.
void LoopRegion::calculateEnvelope() {
  m_validated = false;
  m_envlp.unset();
  for (int i = 0; i < m_loops.size(); ++i) {
    if (!m_loops[i]) continue;
    for (Owner<GCurve> const& curve : m_loops[i]->getCurves()) {
      Envelope envelope;
      if (!computePlanarCurveEnvelope(curve.get(), envelope, &m_plane)) m_envlp.updateEnvelopeForEnv(envelope);
    }
  }
  if (!m_envlp.isSet()) A_WARN(8, "Failed to calculate envelope of LoopRegion.");
}

static int findCurve(CurveLoop const& loop, GCurve const* curve) {
  int i = loop.numCurves() - 1;
  while (i >= 0 && (!curve || loop.getCurves()[i].get() != curve)) --i;
  return i;
}

bool LoopRegion::combineLoopIntoLoopAtNarrowPlace(CurveLoop* target, CurveLoop* source, GCurve const* targetCurve,
                                                  GCurve const* sourceCurve) {
  m_validated = false;
  // All arguments are checked before the first curve moves, so a result of false leaves both loops
  // as they were.
  int const sourceIdx = findLoop(source);
  if (sourceIdx < 0 || findLoop(target) < 0 || target == source) return false;
  int next = findCurve(*source, sourceCurve);
  if (next < 0 || findCurve(*target, targetCurve) < 0) return false;
  // Removing a curve brings the next one to the same index, so `next` changes only to wrap round.
  // Source curves a, b, c with b as sourceCurve go in as b, c, a, right before the target's curve.
  // The envelope needs no update, as the curves stay the same.
  while (source->numCurves() > 0) {
    if (next == source->numCurves()) next = 0;
    target->insertOwnedBefore(source->removeCurveFromLoop(source->getCurves()[next].get()), targetCurve);
  }
  // The index is still right because only curves were moved so far, not loops. After this `source`
  // no longer exists.
  m_loops.remove(sourceIdx);
  m_polygonRegions.clear();
  return true;
}

bool LoopRegion::splitLoopAtNarrowPlace(CurveLoop* loop, GCurve const* first, GCurve const* stop) {
  m_validated = false;
  if (findLoop(loop) < 0) return false;
  int next = findCurve(*loop, first), count = findCurve(*loop, stop) - next;
  if (next < 0 || findCurve(*loop, stop) < 0) return false;
  // The stretch may run over the end of the list. In a loop of five curves, from index 3 up to
  // index 1 gives -2, then 3: the curves 3, 4 and 0.
  if (count < 0) count += loop->numCurves();
  // A stretch of a single curve is refused, and so is an empty one, where both curves are the
  // same.
  if (count <= 1) return false;

  Owner<CurveLoop> split(new CurveLoop(/*open=*/false));
  for (; count > 0; --count) {
    if (next == loop->numCurves()) next = 0;
    split->appendOwned(loop->removeCurveFromLoop(loop->getCurves()[next].get()));
  }
  m_loops.append(std::move(split));
  m_polygonRegions.clear();
  return true;
}

bool LoopRegion::isCCW(int i) const { return m_loops[i]->isCCW(m_plane.getNorm(), TessEpsCntrl()); }

// Polygons made before the last edit are no longer those of the loops.
bool LoopRegion::acceptAsValid() const {
  m_polygonRegions.clear();
  return m_valid = true;
}

bool LoopRegion::isValid() const {
  // A negative verdict is kept as well. It is set before the checks, so every early return below
  // leaves it in place.
  if (m_validated) return m_valid;
  m_valid = false;
  m_validated = true;
  if (!m_envlp.isSet()) return false;
  // The sense must be clockwise for loop 0 and counter-clockwise for the others, which is what
  // comparing with i > 0 demands.
  for (int i = 0; i < m_loops.size(); ++i)
    if (!m_loops[i] || m_loops[i]->isOpen() || isCCW(i) != (i > 0)) return false;
  return acceptAsValid();
}

bool LoopRegion::validateAndNormalizeLoopOrder() {
  // Only a positive verdict is taken over. isValid() also says no when just the order is wrong,
  // and that can be mended here.
  if (m_validated && m_valid) return true;
  m_valid = false;
  m_validated = true;
  if (!m_envlp.isSet()) return false;
  int outline = -1;
  for (int i = 0; i < m_loops.size(); ++i) {
    if (!m_loops[i] || m_loops[i]->isOpen()) return false;
    if (isCCW(i)) continue;
    // A second clockwise loop would be a second outline.
    if (outline >= 0) return false;
    outline = i;
  }
  // A region without loops passes if its envelope is set.
  if (outline < 0 && !m_loops.empty()) return false;
  // The loop that was in front takes the outline's old place. The polygons needn't follow, as
  // acceptAsValid() clears them.
  if (outline > 0) m_loops.slot(0).swap(m_loops.slot(outline));
  return acceptAsValid();
}

// Works on a region that may be invalid: missing or degenerate loops are only reported, and the
// envelope and the verdict aren't consulted.
bool LoopRegion::forceCWfirst() {
  if (m_loops.size() < 2) return false;
  bool const hasPolygons = !m_polygonRegions.empty();
  if (hasPolygons && m_polygonRegions.size() != m_loops.size()) A_WARN(8, "Loop region in an inconsistent state");
  for (int i = 0; i < m_loops.size(); ++i) {
    if (!m_loops[i]) {
      A_WARN(8, "A loop region with a missing curve loop");
      continue;
    }
    bool isDegenerate = false;
    bool const isCCW = m_loops[i]->isCCW(m_plane.getNorm(), TessEpsCntrl(), &isDegenerate);
    if (isDegenerate) A_WARN(8, "Loop region with a degenerate curve loop");
    if (isCCW) continue;
    // The first clockwise loop is already in front, so nothing changes.
    if (i == 0) return false;
    m_loops.slot(0).swap(m_loops.slot(i));
    // Polygons belong to loops by index and must be swapped along with them. The test guards
    // against having fewer polygons than loops, or none.
    if (i < m_polygonRegions.size()) m_polygonRegions[0].swap(m_polygonRegions[i]);
    return true;
  }
  return A_FAIL(false, 8, "A loop region without a CW loop - should never be constructed");
}
