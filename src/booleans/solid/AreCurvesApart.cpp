#include "booleans/solid/AreCurvesApart.h"

#include <algorithm>

#include "curves/CurveChords.h"
#include "curves/crossings/CurvePair.h"
#include "curves/distance/LineSegments.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"

namespace {

// Of the chords along a curve.
struct ChordRun {
  CurveChords const& chords;
  int first, end;

  int size() const { return end - first; }
  ChordRun getHalf(int half) const {
    int const middle = (first + end) / 2;
    return half == 0 ? ChordRun{chords, first, middle} : ChordRun{chords, middle, end};
  }
  // How far the curve may be from the straight way between the ends. Single chords are off too.
  double getStray() const { return std::max(chords.getStray(first, end), TessDefaults::TessTol); }
};

bool areApart(ChordRun const& a, ChordRun const& b, double dist) {
  if (a.size() < b.size()) return areApart(b, a, dist);
  double fractions[2];
  double const gap = findNearestOnSegments(a.chords.getPoint(a.first), a.chords.getPoint(a.end),
                                           b.chords.getPoint(b.first), b.chords.getPoint(b.end), fractions);
  return gap - a.getStray() - b.getStray() > dist ||
         (a.size() > 1 && areApart(a.getHalf(0), b, dist) && areApart(a.getHalf(1), b, dist));
}

bool findSmoothChords(GCurve const& curve, CurveChords* chords) {
  return !chords->init({&curve, /*withinBounds=*/true, /*normalized=*/false, /*params=*/nullptr,
                        /*pMapForPoints=*/nullptr}) &&
         chords->isSmooth();
}

}

bool areCurvesApart(GCurve const& a, GCurve const& b, double dist) {
  CurveChords chords[2];
  return findSmoothChords(a, &chords[0]) && findSmoothChords(b, &chords[1]) &&
         areApart({chords[0], 0, chords[0].size()}, {chords[1], 0, chords[1].size()}, dist);
}
