#include "intersection/surfaceCurve/SweepFolds.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"

namespace {

class FoldSearch {
 public:
  FoldSearch(GCurve const& curve, double const* dir) : m_curve(curve), m_dir(dir) {}

  bool findsFold(int numSamples) const {
    Sample last = sampleAt(0);
    for (int i = 1; i < numSamples; ++i) {
      Sample const next = sampleAt(static_cast<double>(i) / (numSamples - 1));
      if (next.isAlong()) continue;
      if (!last.isAlong() && !last.agreesWith(next) && foldsBetween(last, next)) return true;
      last = next;
    }
    return last.isAlong();
  }

 private:
  struct Sample {
    double t;
    XYZ across;  // tangent cross direction
    double speed;
    bool isAlong() const { return across.length() < TENTH_DEGREE; }
    bool agreesWith(Sample const& other) const { return vecDot(across, other.across) >= 0; }
  };

  Sample sampleAt(double t) const {
    XYZ deriv, tangent;
    Sample sample = {t, XYZ(), 0};
    m_curve.evaluate(true, t, nullptr, deriv, nullptr, tangent);
    vecCross(tangent, m_dir, sample.across);
    sample.speed = deriv.length();
    return sample;
  }

  // The tangent may also swing round the direction at some distance from it: then a place between agrees with both sides.
  // That is sought on one side only; where the search would have to turn back, the curve folds.
  bool foldsBetween(Sample const& a, Sample const& b) const {
    constexpr int MAX_STEPS = 10;
    double const eps = TessEpsCntrl().getVertexEps();
    double t = (a.t + b.t) / 2;
    int lastSide = 0;
    for (int i = 0; i < MAX_STEPS; ++i) {
      Sample const middle = sampleAt(t);
      if (middle.speed * std::min(t - a.t, b.t - t) < eps || middle.isAlong()) return true;
      bool const agreesWithA = middle.agreesWith(a), agreesWithB = middle.agreesWith(b);
      if (agreesWithA && agreesWithB) return false;
      int const side = agreesWithA ? 1 : agreesWithB ? -1 : 0;
      if (side == 0 || side == -lastSide) return true;
      lastSide = side;
      t = (t + (side > 0 ? b.t : a.t)) / 2;
    }
    return true;
  }

  GCurve const& m_curve;
  XYZ m_dir;
};

}

bool foldsWhenSwept(GCurve const& curve, double const* dir, int numSamples) {
  return FoldSearch(curve, dir).findsFold(numSamples);
}
