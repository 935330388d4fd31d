/*
 * Keeps the seed curves and ties other curves to them through whole-number tags. The number handed
 * out for a seed is packed with a type into the tag of a region's curve, and unpacked again when
 * its origin is asked for. Lookups check the number first, so a bad one gives an error or null.
 */
#include "regions/maker/RegionGGen.h"

int RegionGGen::acquireSeedCurve(GCurve* curve, double offset, HostOrLinkElementId elemId, int majorIndex) {
  m_seedCurves.append(new SeedCurveRec{Owner<GCurve>(curve), offset, elemId, majorIndex, Envelope()});
  // Taken after appending, so number n lies at place n - 1. A null curve gets a number too.
  int const seedIndex = m_seedCurves.size();
  if (curve) curve->setTag(seedIndex);
  return seedIndex;
}

Err RegionGGen::checkSeedIndex(int seedIndex) const {
  if (seedIndex < 1 || seedIndex > m_seedCurves.size()) return ERR_NONE_FOUND;
  return m_seedCurves[seedIndex - 1] ? ERR_SUCCESS : ERR_FAILURE;
}

SeedCurveRec const* RegionGGen::findSeed(int seedIndex) const {
  return checkSeedIndex(seedIndex) ? nullptr : m_seedCurves[seedIndex - 1];
}

SeedCurveRec const* RegionGGen::findSeedOfTag(int tag, RegionCurveType* type) const {
  int seedIndex;
  return getRegionCurveData(tag, &seedIndex, type) ? nullptr : m_seedCurves[seedIndex - 1];
}

Err RegionGGen::getSeedCurveData(int seedIndex, GCurve const** curve, double* offset, HostOrLinkElementId* elemId,
                                 int* majorIndex, Envelope const** envelope) const {
  if (Err const err = checkSeedIndex(seedIndex)) return err;
  SeedCurveRec const& seed = *m_seedCurves[seedIndex - 1];
  if (curve) *curve = seed.m_curve.get();
  if (offset) *offset = seed.m_bubbleOffset;
  if (elemId) *elemId = seed.m_elemId;
  if (majorIndex) *majorIndex = seed.m_majorIndex;
  if (envelope) *envelope = &seed.m_envelope;
  return ERR_SUCCESS;
}

Err RegionGGen::getRegionCurveData(int tag, int* seedIndex, RegionCurveType* type) const {
  // Tags below 6 give a seed number below 1, which the check refuses.
  int const seed = tag / NUM_REGION_CURVE_TYPES;
  if (Err const err = checkSeedIndex(seed)) return err;
  if (seedIndex) *seedIndex = seed;
  if (type) *type = RegionCurveType(tag % NUM_REGION_CURVE_TYPES);
  return ERR_SUCCESS;
}

Err RegionGGen::updateForRegionCurve(GCurve* curve, int seedIndex, RegionCurveType type) {
  if (Err const err = checkSeedIndex(seedIndex)) return err;
  // Seed 4 with type 2 gives 26, and 26 / 6 = 4 with remainder 2 leads back.
  int const tag = type + NUM_REGION_CURVE_TYPES * seedIndex;
  if (tag < 1) return ERR_FAILURE;
  curve->setTag(tag);
  return ERR_SUCCESS;
}

void RegionGGen::updateSeedEnvelope(int seedIndex, Envelope const& envelope) {
  // An unknown number is passed over without an error.
  if (!checkSeedIndex(seedIndex)) m_seedCurves[seedIndex - 1]->m_envelope = envelope;
}
