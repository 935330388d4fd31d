// The curves that regions are made from, and how the curves of a region tell where they come from.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/Text.h"
#include "pictor/curves/GCurve.h"

// What a curve of a region is to its seed curve.
enum RegionCurveType : int {
  RCT_OTHER = 0,
  RCT_LEFT_SIDE = 1,   // of a bubble, seen along the seed
  RCT_RIGHT_SIDE = 2,  // of a bubble; also every boundary curve of an ordinary region
  RCT_START_CAP = 3,
  RCT_END_CAP = 4,
  RCT_BRIDGE = 5,  // between the sides of two seeds in a row
  NUM_REGION_CURVE_TYPES = 6
};

// Boundaries of elements win over the curves that only close bubbles.
inline bool isBoundaryType(RegionCurveType type) { return type == RCT_LEFT_SIDE || type == RCT_RIGHT_SIDE; }

struct SeedCurveRec {
  Owner<GCurve> m_curve;
  double m_bubbleOffset = 0;  // to each side; 0 for a boundary curve
  HostOrLinkElementId m_elemId;
  int m_majorIndex = 0;  // the caller's running count
  Envelope m_envelope;   // in the maker's plane
};

// Seed curves are numbered from 1 and stay until all go. The tag of a seed curve is its number, that of a region's curve is
// its type + 6 x the number of its seed.
class RegionGGen {
 public:
  // Takes the curve over and answers its number.
  int acquireSeedCurve(GCurve* curve, double offset, HostOrLinkElementId elemId, int majorIndex);

  // ERR_NONE_FOUND: there is no such seed; ERR_FAILURE: its place is empty. Each output may be null.
  Err getSeedCurveData(int seedIndex, GCurve const** curve, double* offset, HostOrLinkElementId* elemId,
                       int* majorIndex, Envelope const** envelope) const;
  Err getRegionCurveData(int tag, int* seedIndex, RegionCurveType* type) const;
  Err updateForRegionCurve(GCurve* curve, int seedIndex, RegionCurveType type);
  void updateSeedEnvelope(int seedIndex, Envelope const& envelope);
  void resetInternals() { m_seedCurves.clear(); }

  // Null when there is none. The second form takes the tag of a region's curve.
  SeedCurveRec const* findSeed(int seedIndex) const;
  SeedCurveRec const* findSeedOfTag(int tag, RegionCurveType* type = nullptr) const;

 private:
  Err checkSeedIndex(int seedIndex) const;

  OwnerArr<SeedCurveRec> m_seedCurves;
};
