#include "basalt/Solvers.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/roots/FindRootsOnFace.h"

static char const A_SOURCE[] = "FindRootsOnFace";

namespace {

constexpr double VANISHES = 1e-14;     // a value that the root finder takes for zero
constexpr int MIN_SAMPLES_OF_ARC = 5;  // for fewer an extremum saves nothing
constexpr int END_FILTER = 1;          // closed forms give the roots at path ends that samples would

struct Sample {
  double t = 0;
  double value = 0;
  int numRoots = 0;  // found up to the sample before

  // Roots are where the function passes this level, a little above zero.
  bool isAbove() const { return value > DOUBLE_EPS; }
  bool isZero() const { return std::abs(value) <= DOUBLE_EPS; }
  bool isAtPathEnd() const { return t < DOUBLE_EPS || t > 1 - DOUBLE_EPS; }
};

class RefineRootOnPath final : public FindBracketedRoot {
 public:
  RefineRootOnPath(PathOnFace const* path, FunctionOnFace const* function, bool offset)
      : m_path(path), m_function(function), m_offset(offset) {}

  Err f(double t, double* value) override {
    if (!value) return ERR_BAD_ARGUMENTS;
    *value = 0;
    double uv[2];
    Err const err = m_path->evaluate(t, uv, m_offset);
    if (err && err != ERR_JUST_OUTSIDE) return err;
    *value = (*m_function)(uv);
    return ERR_SUCCESS;
  }

 private:
  PathOnFace const* m_path;
  FunctionOnFace const* m_function;
  bool m_offset;
};

class PathRootFinder {
 public:
  PathRootFinder(FunctionOnFace const* f, PathOnFace const* path, bool offset, Arr<RootOnPath>* roots)
      : m_f(f), m_path(path), m_offset(offset), m_roots(roots) {}

  // Between two samples one root is found, or a pair around an extremum. vanishes: at all samples the function is zero.
  Err search(bool* vanishes) {
    int numSamples = m_path->getNumPoints();
    Sample arc[3];
    bool const isKnownArc =
        !m_offset && numSamples >= MIN_SAMPLES_OF_ARC && m_f->isSinusoidalOnArcs() && sampleArc(arc);
    if (isKnownArc) {
      UV unused;
      if (m_path->getPoint(0, unused, &arc[0].t, /*offset=*/false)) return ERR_FAILURE;
      arc[2].t = 1 - arc[0].t;
      numSamples = 3;
    }
    Sample earlier, before, after;
    *vanishes = true;
    for (int i = 0; i < numSamples; ++i, earlier = before, before = after) {
      if (isKnownArc) {
        after = arc[i];
      } else if (takeSample(i, &after)) {
        return ERR_FAILURE;
      }
      after.numRoots = m_roots->size();
      *vanishes = *vanishes && after.isZero();
      if (i == 0) continue;
      if (before.isAbove() != after.isAbove()) {
        if (Err const err = addRoot(before, after, /*isFirst=*/i == 1, /*isLast=*/i == numSamples - 1)) return err;
      } else if (i > 1 && !isKnownArc && !m_offset) {
        if (Err const err = addRootsOfDip(earlier, before, after)) return err;
      }
      if (i > 1)
        if (Err const err = addRootBesideZero(earlier, before, after)) return err;
    }
    return ERR_SUCCESS;
  }

  bool usedOffset() const { return m_offset; }

 private:
  Err takeSample(int i, Sample* sample) const {
    UV uv;
    if (m_path->getPoint(i, uv, &sample->t, m_offset)) return ERR_FAILURE;
    sample->value = (*m_f)(uv);
    return ERR_SUCCESS;
  }

  // Values at the ends and at the extremum between them, which tell all roots of a sine. False: other samples are needed, off
  // the path if the function vanishes along the arc.
  bool sampleArc(Sample* arc) {
    double values[2];
    UV uv;
    if (!m_path->findExtremumOnArc(&arc[1].t, values, uv, m_f, &m_offset) || m_offset) return false;
    arc[0].value = values[0];
    arc[1].value = (*m_f)(uv);
    arc[2].value = values[1];
    return !arc[1].isZero();
  }

  // Between two samples on one side the function may reach the other side and come back: if so, it does near the extremum of
  // the parabola through the smallest sample and its neighbours.
  Err addRootsOfDip(Sample const& first, Sample const& middle, Sample const& last) {
    double const side = middle.isAbove() ? 1 : -1;
    double const fall = side * (first.value - middle.value), rise = side * (last.value - middle.value);
    if (first.isAbove() != middle.isAbove() || fall <= 0 || rise < 0) return ERR_SUCCESS;
    Sample dip;
    dip.t = middle.t + (last.t - first.t) / 4 * (fall - rise) / (fall + rise);
    UV uv;
    if (m_path->evaluate(dip.t, uv, /*offset=*/false)) return ERR_FAILURE;
    dip.value = (*m_f)(uv);
    if (dip.isZero() || dip.isAbove() == middle.isAbove()) return ERR_SUCCESS;
    bool const isBeforeMiddle = fall < rise;
    if (Err const err = addRoot(isBeforeMiddle ? first : middle, dip, /*isFirst=*/false, /*isLast=*/false)) return err;
    return addRoot(dip, isBeforeMiddle ? middle : last, /*isFirst=*/false, /*isLast=*/false);
  }

  // Where the middle sample is above zero by rounding alone, the function passes the level on one side of it, but zero on the
  // other.
  Err addRootBesideZero(Sample const& first, Sample const& middle, Sample const& last) {
    bool const isFound = m_roots->size() > middle.numRoots;
    if (middle.value <= 0 || !middle.isZero() || first.value * last.value >= 0 || isFound) return ERR_SUCCESS;
    bool const isBeforeMiddle = first.value < 0;
    return addRoot(isBeforeMiddle ? first : middle, isBeforeMiddle ? middle : last, /*isFirst=*/false,
                   /*isLast=*/false);
  }

  Err addRoot(Sample const& before, Sample const& after, bool isFirst, bool isLast) {
    bool const falls = before.value > after.value;
    double root = 0;
    if (RefineRootOnPath(m_path, m_f, m_offset).go(falls ? before.t : after.t, falls ? after.t : before.t, &root)) {
      bool const touchesEnd = (isFirst && before.isAtPathEnd() && before.value < DOUBLE_EPS) ||
                              (isLast && after.isAtPathEnd() && after.value < DOUBLE_EPS);
      return touchesEnd ? ERR_SUCCESS : ERR_FAILURE;
    }
    double const half = std::abs(after.t - before.t) / 2, middle = (before.t + after.t) / 2;
    if (std::abs(root - middle) > half + DOUBLE_EPS) {
      if (isMiss(before, after, root)) return ERR_SUCCESS;
      bool const isNearBefore = (root < middle) == (before.t < middle);
      if (std::abs(before.value) < VANISHES && isNearBefore) {
        root = before.t;
      } else if (std::abs(after.value) < VANISHES && !isNearBefore) {
        root = after.t;
      } else {
        return A_FAIL(ERR_FAILURE, 5, "BracketedRoot returned root outside of starting interval");
      }
    }
    RootOnPath& found = m_roots->extend();
    found.m_param = root;
    (void)m_path->evaluate(root, found.m_uv, m_offset);
    found.m_valueBefore = before.value;
    found.m_valueAfter = after.value;
    return ERR_SUCCESS;
  }

  // For a root outside the samples: whether there is none between them either.
  bool isMiss(Sample const& before, Sample const& after, double root) const {
    if ((before.value > VANISHES && after.value > VANISHES) || (before.value < -VANISHES && after.value < -VANISHES)) {
      return true;
    }
    if (!m_offset) return false;
    // Off the path a nearly flat function may reach zero just beyond the sample where it is small.
    bool const isFlat = std::abs(before.value - after.value) * std::abs(after.t - before.t) / 2 < DOUBLE_EPS;
    bool const isBeyondBefore = (root < before.t) == (before.t < after.t);
    return !(isFlat && ((after.isAbove() && isBeyondBefore) || (before.isAbove() && !isBeyondBefore)));
  }

  FunctionOnFace const* m_f;
  PathOnFace const* m_path;
  bool m_offset;
  Arr<RootOnPath>* m_roots;
};

}

Err findRootsOnPath(FunctionOnFace const* f, PathOnFace const* path, Arr<RootOnPath>* roots, bool* useOffset) {
  if (!roots) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to findRootsOnPath.");
  roots->clear();
  bool const startsOffset = useOffset && *useOffset;
  Err const closedForm = startsOffset ? ERR_NOT_APPLICABLE : f->findRootsOnPathAnalytically(path, roots, END_FILTER);
  if (!closedForm) return ERR_SUCCESS;
  bool vanishes = closedForm == ERR_PARALLEL;
  if (!vanishes) {
    PathRootFinder finder(f, path, startsOffset, roots);
    Err const err = finder.search(&vanishes);
    if (useOffset && finder.usedOffset()) *useOffset = true;
    if (err) return err;
  }
  if (!vanishes) return ERR_SUCCESS;
  roots->clear();
  if (!useOffset || *useOffset) return ERR_SUCCESS;
  *useOffset = true;
  return findRootsOnPath(f, path, roots, useOffset);
}
