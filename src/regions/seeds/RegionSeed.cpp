/*
 * Stores loops and regions flat: a start marks where each begins, and it ends where the next one
 * begins or the array does. The acquire methods append to the three arrays in step and can have
 * the result checked, while getSeedCurveLoop puts a loop together again from copies. A region with
 * loops of 3 and 2 curves, then one with a single loop, has loop starts 0, 3, 5 and region starts
 * 0, 2.
 */
#include "regions/seeds/RegionSeed.h"

#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "curves/projection/CurveProjection.h"

static char const A_SOURCE[] = "RegionSeed";

A_CLASS(RegionSeed,
        ADDTable{8,
                 1,
                 {A_FIELD(RegionSeed, m_allCurves), A_FIELD(RegionSeed, m_offset), A_FIELD(RegionSeed, m_width),
                  A_FIELD(RegionSeed, m_loopStarts), A_FIELD(RegionSeed, m_regionStarts)}})

// Seeds in older documents carry styles.
static void registerStyleUpgrade() {
  static constexpr GUIDvalue CURVES_WITHOUT_STYLES = {"591747CE-F599-4C90-98B6-181216DC19F4"};
  DD::checkIncomingGuid(CURVES_WITHOUT_STYLES, false);
  DD::addUpgradeImpl(RegionSeed::s_GetARunTimeClass(), CURVES_WITHOUT_STYLES,
                     [](void* seed) { static_cast<RegionSeed*>(seed)->clearCurveStyles(); });
}
// This only lists the function; the upgrade is registered when the callback runs.
[[maybe_unused]] static bool const s_isUpgradeListed = (DDInit::s_initCallbacks.push_back(registerStyleUpgrade), true);

RegionSeed::RegionSeed(RegionSeed const& other)
    : m_offset(other.m_offset),
      m_width(other.m_width),
      m_loopStarts(other.m_loopStarts),
      m_regionStarts(other.m_regionStarts) {
  // Null places are kept as nulls, so that the copied starts still name the right curves.
  for (int i = 0; i < other.m_allCurves.size(); ++i)
    m_allCurves.append(other.m_allCurves[i] ? other.m_allCurves[i]->copy() : Owner<GCurve>());
}

void RegionSeed::acquireCurve(GCurve* curve, bool opensRegion, bool validate) {
  if (!curve) return;
  // Starts are noted before anything is appended, so they equal the index that the new loop and
  // curve are about to get. Without opensRegion the loop joins the last region; when there is none
  // yet, the seed becomes invalid.
  if (opensRegion) openRegion();
  m_loopStarts.append(m_allCurves.size());
  curve->setGStyleId(ElementId());
  m_allCurves.append(curve);
  if (validate) emptyUnlessValid();
}

void RegionSeed::acquireLoop(Owner<CurveLoop>& loop, bool opensRegion, bool validate) {
  if (!loop || loop->numCurves() == 0) return;
  if (opensRegion) openRegion();
  m_loopStarts.append(m_allCurves.size());
  OwnerArr<GCurve> curves;
  loop->relinquishCurves(curves);
  for (int i = 0; i < curves.size(); ++i) {
    if (curves[i]) curves[i]->setGStyleId(ElementId());
    m_allCurves.append(curves.release(i));
  }
  loop.reset();
  if (validate) emptyUnlessValid();
}

void RegionSeed::acquireRegion(OwnerArr<CurveLoop>& loops, bool validate) {
  if (loops.empty()) return;
  // Until the first loop arrives the new region names nothing and the seed is invalid, so the
  // loops go in unchecked and the check waits for the end.
  openRegion();
  for (int i = 0; i < loops.size(); ++i) acquireLoop(loops.slot(i), /*opensRegion=*/false, /*validate=*/false);
  if (validate) emptyUnlessValid();
}

// Takes away all regions, not just the newest one; offset and width stay.
void RegionSeed::emptyUnlessValid() {
  if (isValid()) return;
  A_WARN(8, "Invalid RegionSeed");
  clearRegions();
}

Err RegionSeed::addSeedFromCurve(GCurve const* curve, double const* range, double z) {
  if (!curve) return ERR_SUCCESS;
  if (!range) return ERR_BAD_ARGUMENTS;
  Owner<GCurve> shadow = projectCurveOnToPlane(curve, XYZ(0, 0, z), vecGetBasis(2), /*arcsOnly=*/false);
  // The range is normalized on the shadow, not on the curve given. The seed isn't touched before
  // all these steps have succeeded.
  if (!shadow || shadow->trim(/*normalized=*/true, range) || shadow->isDegenerate(TessEpsCntrl().getVertexEps()))
    return ERR_FAILURE;
  acquireCurve(shadow.release(), /*opensRegion=*/true, /*validate=*/true);
  return ERR_SUCCESS;
}

void RegionSeed::clearRegions() {
  m_allCurves.clear();
  m_loopStarts.clear();
  m_regionStarts.clear();
}

void RegionSeed::clearCurveStyles() {
  for (int i = 0; i < m_allCurves.size(); ++i)
    if (m_allCurves[i]) m_allCurves[i]->setGStyleId(ElementId());
}

void RegionSeed::swap(RegionSeed& other) {
  m_allCurves.swap(other.m_allCurves);
  std::swap(m_offset, other.m_offset);
  std::swap(m_width, other.m_width);
  m_loopStarts.swap(other.m_loopStarts);
  m_regionStarts.swap(other.m_regionStarts);
}

// Where entry i of a list of starts ends.
static int getEnd(Arr<int> const& starts, int i, int total) { return i + 1 < starts.size() ? starts[i + 1] : total; }

int RegionSeed::numCurveLoops(int region) const {
  if (region < 0 || region >= numRegions()) return 0;
  int const count = getEnd(m_regionStarts, region, m_loopStarts.size()) - m_regionStarts[region];
  return count > 0 ? count : A_FAIL(0, 8, "Corrupt RegionSeed");
}

GCurve const* RegionSeed::getSeedCurveByIndex(int i) const {
  return i >= 0 && i < m_allCurves.size() ? m_allCurves[i] : nullptr;
}

CurveLoop* RegionSeed::getSeedCurveLoop(int region, int k) const {
  // For an unknown region numCurveLoops gives 0, so m_regionStarts is read only at a valid index.
  return k >= 0 && k < numCurveLoops(region) ? getCurveLoop(m_regionStarts[region] + k) : nullptr;
}

CurveLoop* RegionSeed::getCurveLoop(int i) const {
  if (i < 0 || i >= m_loopStarts.size()) return nullptr;
  // With starts 0, 3 and 5 curves, loop 0 is curves 0 to 2 and loop 1 is curves 3 and 4.
  int const start = m_loopStarts[i], end = getEnd(m_loopStarts, i, m_allCurves.size());
  // Checked again here, since a seed filled without validate may hold starts that don't fit.
  if (start < 0 || end <= start || end > m_allCurves.size()) return A_FAIL(nullptr, 8, "Corrupt RegionSeed");
  Owner<CurveLoop> loop(new CurveLoop);
  for (int k = start; k < end; ++k) {
    if (!m_allCurves[k]) return A_FAIL(nullptr, 8, "Corrupt RegionSeed: empty curves are stored?");
    Owner<GCurve> copy = m_allCurves[k]->copy();
    if (!copy) return nullptr;
    copy->setTag(m_allCurves[k]->getTag());
    loop->appendOwned(std::move(copy));
  }
  // The open status comes from the curves now in the loop, so it is set after the last one and
  // before the loop is checked.
  loop->updateOpenStatus(TessEpsCntrl());
  if (!loop->isValid(/*tols=*/nullptr, ValidateAlways)) return A_FAIL(nullptr, 8, "Made an invalid CurveLoop.");
  return loop.release();
}

// From 0 on, ascending, and each naming something.
static bool areStartsValid(Arr<int> const& starts, int total) {
  // Starts 0, 3 fit a total of 5 but not one of 3, where the second would name nothing.
  if (starts.empty() || total == 0 || starts[0] != 0) return false;
  for (int i = 1; i < starts.size(); ++i)
    if (starts[i] <= starts[i - 1] || starts[i] >= total) return false;
  return true;
}

bool RegionSeed::isValid() const {
  if (m_loopStarts.empty()) return m_allCurves.empty() && m_regionStarts.empty();
  // Looks at the starts alone; a null curve is noticed by getCurveLoop.
  return areStartsValid(m_loopStarts, m_allCurves.size()) && areStartsValid(m_regionStarts, m_loopStarts.size());
}
