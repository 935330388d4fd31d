/*
 * Resolves a set of planar regions into merged ones and keeps the data that this needs. A run
 * pairs regions whose boxes meet, intersects their curves, cuts the loops into segments, drops
 * covered segments, links the rest and merges what is linked. The steps share the list of regions
 * and their indices, which must hold still until the merge. The rest of the code looks up seeds
 * and element offsets, reports failures, and prints or draws the state.
 */
#include "regions/maker/RegionMaker.h"

#include <algorithm>
#include <vector>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/DisjointIntSets.h"
#include "regions/maker/StepTimer.h"
#include "topology/DebugDraw.h"

static char const A_SOURCE[] = "RegionMaker";

DebugModes::DebugMode const DebugModes::RoomAlgorithmTimer("RoomAlgorithmTimer", 5, "");

// The tolerance is read from the tessellation settings, so that member has to be declared before
// it.
RegionMaker::RegionMaker(Plane const& plane)
    : m_planeNorm(plane.getNorm()), m_tolerance(m_tessEpsCntrl.getVertexEps()) {
  m_plane.assign(plane, /*copyEnvelope=*/false);
}

RegionMaker::RegionMaker(double elevation, bool validateRegions)
    : RegionMaker(Plane(vecGetBasis(0), vecGetBasis(1), vecGetBasis(2), XYZ(0, 0, elevation))) {
  m_validateRegions = validateRegions;
}

RegionMaker::RegionMaker(RegionMaker&& other) = default;
RegionMaker::~RegionMaker() = default;

Err RegionMaker::resolveRegions() {
  // The last run stopped midway. Its crossings are dropped and every region counts as new again,
  // because pairing had already cleared those flags and the pairs would otherwise be skipped.
  if (m_isUnfinished) {
    resetCrossings();
    for (int i = 0; i < numRegions(); ++i) m_regions[i]->m_isNew = true;
  }
  // Raised before the steps, so that a run left by an exception counts as unfinished too.
  m_isUnfinished = true;
  Err const err = runResolveSteps();
  m_isUnfinished = err != ERR_SUCCESS;
  return err;
}

Err RegionMaker::runResolveSteps() {
  {
    StepTimer timer("--WX- Intersect All Curves");
    setupInterferingRegions();
    if (Err const err = intersectAllCurves()) return err;
    timer.report();
  }
  // The segments point to loops and crossings without owning them. They live through all the steps
  // below, but the merge replaces what they point to.
  OwnerArr<LoopSegment> segments;
  {
    StepTimer timer("--WX- Make LoopSegments");
    if (makeLoopSegments(segments)) return ERR_FAILURE;
    timer.report();
  }
  // One entry for each region. The later steps join the entries of regions that belong together,
  // and the merge reads the result.
  DisjointIntSets sets(numRegions());
  {
    StepTimer timer("--WX- Delete covered segs");
    if (Err const err = deleteCoveredLoopSegments(segments, sets)) return err;
    timer.report();
  }
  {
    StepTimer timer("--WX- Connect LoopSegments");
    if (Err const err = connectLoopSegments(segments, sets)) return err;
    timer.report();
  }
  StepTimer timer("--WX- Merge Regions");
  if (Err const err = mergeLoopRegionsForConnectedLoopSegments(segments, sets)) return err;
  timer.report();
  return ERR_SUCCESS;
}

// Every pair is found once, whatever the order of the two boxes.
static bool doBoxesMeet(Envelope const& a, Envelope const& b, double tol) {
  // Only the first two coordinates count. With a tolerance of 0.01, a box ending at 1 and one
  // starting at 1.005 meet, since 0.995 is not above 1.
  return !(a[0][0] > b[1][0] + tol || a[0][1] > b[1][1] + tol || b[0][0] - tol > a[1][0] || b[0][1] - tol > a[1][1]);
}

// Sweeps over the boxes in the order of their low first coordinate, so a region is compared only
// with those that start within its reach. Each pair found is entered on both sides.
void RegionMaker::setupInterferingRegions() {
  m_interferingRegions.clear();
  m_interferingRegions.resize(numRegions());
  auto const getBox = [&](int i) -> Envelope const& { return m_regions[i]->m_loopRegion->getEnvelope(); };
  std::vector<int> byLowU;
  for (int i = 0; i < numRegions(); ++i)
    if (m_regions[i] && m_regions[i]->m_loopRegion) byLowU.push_back(i);
  std::sort(byLowU.begin(), byLowU.end(), [&](int i, int j) { return getBox(i)[0][0] < getBox(j)[0][0]; });

  for (auto first = byLowU.begin(); first != byLowU.end(); ++first) {
    // Twice the tolerance is more than the box test allows, so rounding cannot end the sweep
    // before a pair that the test would accept.
    double const reach = getBox(*first)[1][0] + 2 * m_tolerance;
    for (auto second = first + 1; second != byLowU.end() && getBox(*second)[0][0] <= reach; ++second) {
      // Two regions that are both old were already paired in an earlier run.
      if (!m_regions[*first]->m_isNew && !m_regions[*second]->m_isNew) continue;
      // The test adds the tolerance on one side and subtracts it on the other, which may round
      // differently. Passing the higher index first makes the answer independent of the sort
      // order.
      auto const [low, high] = std::minmax(*first, *second);
      if (!doBoxesMeet(getBox(high), getBox(low), m_tolerance)) continue;
      m_interferingRegions[high].append(low);
      m_interferingRegions[low].append(high);
    }
  }
  for (Arr<int>& others : m_interferingRegions) std::sort(others.begin(), others.end(), std::greater<int>());
  // Cleared only after the sweep, since a region's flag is needed for all of its pairs.
  for (int i : byLowU) m_regions[i]->m_isNew = false;
}

// Null for an index out of range as well as for an emptied place.
LoopRegion const* RegionMaker::getLoopRegion(int i) const {
  return isRegionIdx(i) && m_regions[i] ? m_regions[i]->m_loopRegion.get() : nullptr;
}

LoopRegion* RegionMaker::getLoopRegionFW(int i) {
  return isRegionIdx(i) && m_regions[i] ? m_regions[i]->m_loopRegion.get() : nullptr;
}

Err RegionMaker::getRegionCurveData(int tag, int* seedIndex, RegionCurveType* type, GCurve const** seedCurve,
                                    HostOrLinkElementId* elemId, int* majorIndex, Envelope const** envelope) const {
  int seed;
  // The type is filled in here already; the outputs below come from the seed's record.
  if (Err const err = m_ggen.getRegionCurveData(tag, &seed, type)) return err;
  if (seedIndex) *seedIndex = seed;
  // The major index comes only along with others.
  if (!seedCurve && !elemId && !envelope) return ERR_SUCCESS;
  return m_ggen.getSeedCurveData(seed, seedCurve, nullptr, elemId, majorIndex, envelope);
}

static void writeComment(AString const& text) { FYI::fyiComment(text, false, false, 2); }

// The reason is written in any case, but an element is marked as failed only if the curve's tag
// leads to a seed.
void RegionMaker::addFailedBoundaryElemFromCurve(GCurve const* curve, AString const& reason) const {
  writeComment(AString::format("--WX- RegionMaker fails: %s", reason.c_str()));
  if (!curve) return;
  writeComment(AString::format("--WX- Info on failing curve %d:", curve->getTag()));
  RegionCurveType type;
  SeedCurveRec const* const seed = findSeedOfTag(curve->getTag(), &type);
  if (!seed) {
    writeComment("Failed to look up.");
    return;
  }
  writeComment(
      AString::format("--WX- Element id %7d, ForeignElemRef %7d, Offset Type: %d, Seed Tag: %d, Major Index: %d",
                      seed->m_elemId.m_elementId.m_id, seed->m_elemId.m_foreignRef.m_id, int(type),
                      seed->m_curve ? seed->m_curve->getTag() : -1, seed->m_majorIndex));
  addFailedBoundaryElem(seed->m_elemId);
}

// Names the first curve of the whole loop, which need not lie on the segment itself.
void RegionMaker::reportSegment(LoopSegment const& seg, char const* reason) const {
  addFailedBoundaryElemFromCurve(seg.m_loop->first(), reason);
}

void RegionMaker::setElemOffset(HostOrLinkElementId elemId, double first, double second) {
  // The first pair of offsets stays; a second one for the same element only gives a warning.
  if (!m_elemOffsets.emplace(elemId, std::pair(first, second)).second)
    A_WARN(8, "Setting elem offset twice for the same elem.");
}

// An unknown element gives zeros along with the error, so callers must look at the result to tell
// this from a real offset of 0.
Err RegionMaker::getElemOffset(HostOrLinkElementId elemId, double* first, double* second) const {
  auto const found = m_elemOffsets.find(elemId);
  bool const isKnown = found != m_elemOffsets.end();
  if (first) *first = isKnown ? found->second.first : 0;
  if (second) *second = isKnown ? found->second.second : 0;
  return isKnown ? ERR_SUCCESS : ERR_NONE_FOUND;
}

// The plane, the tolerance and the validation setting are left as they are.
void RegionMaker::resetInternals() {
  m_regions.clear();
  m_ggen.resetInternals();
  m_xsecs.clear();
  m_elemOffsets.clear();
  m_interferingRegions.clear();
}

void RegionMaker::dump(ADumpContext& context) const {
  context.printf("RegionMaker : with %d regions, planeNorm=<%f %f %f>\n", numRegions(), m_planeNorm.x, m_planeNorm.y,
                 m_planeNorm.z);
  context.printf("   maker's plane :\n");
  context.changeIndent(12);
  m_plane.dump(context);
  context.changeIndent(-12);
  for (int i = 0; i < numRegions(); ++i) {
    context.printf("   region %d/%d :\n", i, numRegions());
    // Regions may be missing here, as the merge empties places before it closes the gaps.
    if (!m_regions[i]) {
      context.printf("      is missing!!!\n");
      continue;
    }
    context.changeIndent(12);
    m_regions[i]->dump(context);
    context.changeIndent(-12);
  }
  context.printf("   interfering regions :\n");
  for (int i = 0; i < m_interferingRegions.size(); ++i) {
    Arr<int> const& others = m_interferingRegions[i];
    context.printf("      %d/%d with %d records : ", i, m_interferingRegions.size(), others.size());
    for (int j = 0; j < others.size(); ++j) context.printf("%d)=%d, ", j, others[j]);
    context.printf("\n");
  }
}

void RegionMaker::dbgDrawRegions(GGroup* group, ElementId id) const {
  for (int i = numRegions() - 1; i >= 0; --i)
    if (LoopRegion const* region = getLoopRegion(i)) dbgDrawLoopRegion(region, id, group);
}

void dbgDrawLoopSegment(LoopSegment const* segment, ElementId id) {
  if (!segment) return;
  // Drawing sets a style on the curves, so it works on copies and leaves the region's own curves
  // alone.
  Owner<CurveLoop> loop(new CurveLoop);
  if (segment->appendToCurveLoop(loop)) return;
  for (Owner<GCurve> const& curve : loop->getCurves()) {
    if (id != -1) curve->setGStyleId(id);
    dbgDrawCurve(curve.get());
    if (id != -1) curve->setGStyleId(ElementId());
  }
}

void dbgDrawLS(LoopSegment const* segment) { dbgDrawLoopSegment(segment, ElementId()); }
