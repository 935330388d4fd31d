#include "pictor/curves/SelfIntersections.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"

namespace {
constexpr double MEETS = 1e-7;          // two places this near are one
constexpr double NEIGHBOURHOOD = 1e-5;  // around a corner its sides are near each other without meeting

struct Place {
  double t;
  XYZ pnt, deriv;
  double turning = 0;  // of the tangent since the start

  Place(GCurve const& curve, double t) : t(t) { curve.evaluate(false, t, pnt, deriv); }
};

// Where two parts of the curve hang together, directly or through its ends.
struct Joint {
  XYZ pntA, pntB;
};

// Compares two parts that turn by little each.
class PartComparison {
 public:
  PartComparison(GCurve const& curve, Arr<Joint> const& joints) : m_curve(curve), m_joints(joints) {}

  bool find(Place const& a0, Place const& a1, Place const& b0, Place const& b1, double meeting[2]) const {
    // A part that bends by 45 degrees stays within this many half chords of its middle.
    constexpr double bulge = 1.1;
    double const radiusA = bulge / 2 * vecDist(a0.pnt, a1.pnt), radiusB = bulge / 2 * vecDist(b0.pnt, b1.pnt);
    double const dist = vecDist((a0.pnt + a1.pnt) * 0.5, (b0.pnt + b1.pnt) * 0.5);
    if (dist > radiusA + radiusB + MEETS) return false;
    bool const halvesA = radiusA >= radiusB;
    double const middleT = halvesA ? (a0.t + a1.t) / 2 : (b0.t + b1.t) / 2;
    // Far from the origin the points are too coarse for parts that are short enough.
    bool const canBeHalved = halvesA ? a0.t < middleT && middleT < a1.t : b0.t < middleT && middleT < b1.t;
    if (radiusA + radiusB <= MEETS / 10 || !canBeHalved) {
      meeting[0] = a0.t;
      meeting[1] = b0.t;
      return !isAtJoint(a0.pnt, b0.pnt);
    }
    Place const middle(m_curve, middleT);
    if (halvesA) return find(a0, middle, b0, b1, meeting) || find(middle, a1, b0, b1, meeting);
    return find(a0, a1, b0, middle, meeting) || find(a0, a1, middle, b1, meeting);
  }

 private:
  bool isAtJoint(XYZ const& pntA, XYZ const& pntB) const {
    return std::any_of(m_joints.begin(), m_joints.end(), [&](Joint const& joint) {
      return vecDist(pntA, joint.pntA) <= NEIGHBOURHOOD && vecDist(pntB, joint.pntB) <= NEIGHBOURHOOD;
    });
  }

  GCurve const& m_curve;
  Arr<Joint> const& m_joints;
};

// Cuts the curve into parts that turn by little and compares those whose boxes meet. A curve must turn by half a turn before
// it can come back to itself: that spares smooth curves most comparisons.
class SelfIntersectionSearch {
 public:
  SelfIntersectionSearch(GCurve const& curve, Arr<double>* params) : m_curve(curve), m_params(params) {}

  bool run(double t0, double t1) {
    cut(t0, t1);
    Parts const all{0, m_places.size() - 1, 0};
    if (!canMeet(0, all.end)) return false;
    m_boxes.resize(4 * all.end);
    makeBoxes(all);
    searchWithin(all);
    return m_found;
  }

 private:
  // Part i runs from place i to the next. The boxes make a binary tree.
  struct Parts {
    int first, end;
    int boxIdx;
    bool isSingle() const { return end - first == 1; }
    Parts getHalf(int i) const {
      int const middle = (first + end) / 2;
      return i == 0 ? Parts{first, middle, 2 * boxIdx + 1} : Parts{middle, end, 2 * boxIdx + 2};
    }
  };

  void cut(double t0, double t1) {
    constexpr int stepsPerPiece = 8;
    Place last(m_curve, t0);
    m_places.append(last);
    for (double start = t0, end; start < t1; start = end) {
      end = std::min(m_curve.getNextKnot(start), t1);
      for (int i = 1; i <= stepsPerPiece; ++i) {
        Place const next(m_curve, i < stepsPerPiece ? std::lerp(start, end, double(i) / stepsPerPiece) : end);
        last = goOn(last, next, 0);
      }
    }
    m_places.append(last);
  }

  // Ends a part before it would turn too much.
  Place goOn(Place const& last, Place next, int depth) {
    constexpr double maxTurning = PI / 4;
    constexpr int maxDepth = 12;  // a corner turns however short the step is
    double const angle = vecAngle(last.deriv, next.deriv);
    if (angle > maxTurning && depth < maxDepth) {
      Place const middle(m_curve, (last.t + next.t) / 2);
      return goOn(goOn(last, middle, depth + 1), next, depth + 1);
    }
    next.turning = last.turning + angle;
    if (next.turning - m_places.back().turning > maxTurning && last.t > m_places.back().t) m_places.append(last);
    return next;
  }

  bool canMeet(int firstPlace, int lastPlace) const {
    constexpr double missedBySamples = 0.2;
    return m_places[lastPlace].turning - m_places[firstPlace].turning >= PI - missedBySamples;
  }

  void makeBoxes(Parts const& parts) {
    Outline box;
    if (parts.isSingle()) {
      (void)m_curve.computeSegmentBBox(m_places[parts.first].t, m_places[parts.end].t, box.m_min, box.m_max);
    } else {
      for (int i = 0; i < 2; ++i) {
        makeBoxes(parts.getHalf(i));
        box.add(m_boxes[parts.getHalf(i).boxIdx]);
      }
    }
    m_boxes[parts.boxIdx] = box;
  }

  void searchWithin(Parts const& parts) {
    if (parts.isSingle() || !canMeet(parts.first, parts.end)) return;
    for (int i = 0; i < 2; ++i) searchWithin(parts.getHalf(i));
    searchBetween(parts.getHalf(0), parts.getHalf(1));
  }

  void searchBetween(Parts const& a, Parts const& b) {
    if ((m_found && !m_params) || !canMeet(a.first, b.end)) return;
    if (!m_boxes[a.boxIdx].intersects(m_boxes[b.boxIdx], MEETS)) return;
    if (a.isSingle() && b.isSingle()) return compare(a.first, b.first);
    bool const halvesA = a.end - a.first >= b.end - b.first;
    for (int i = 0; i < 2; ++i) halvesA ? searchBetween(a.getHalf(i), b) : searchBetween(a, b.getHalf(i));
  }

  void compare(int a, int b) {
    int const last = m_places.size() - 1;
    Arr<Joint> joints;
    if (isShortWay(a + 1, b)) joints.append({m_places[a + 1].pnt, m_places[b].pnt});
    if (isShortWay(0, a) && isShortWay(b + 1, last) && vecDist(m_places[0].pnt, m_places[last].pnt) <= NEIGHBOURHOOD)
      joints.append({m_places[a].pnt, m_places[b + 1].pnt});
    double meeting[2];
    if (!PartComparison(m_curve, joints).find(m_places[a], m_places[a + 1], m_places[b], m_places[b + 1], meeting))
      return;
    m_found = true;
    for (int i = 0; i < 2 && m_params; ++i) m_params->append(meeting[i]);
  }

  bool isShortWay(int firstPlace, int lastPlace) const {
    for (int i = firstPlace + 1; i <= lastPlace; ++i)
      if (vecDist(m_places[i].pnt, m_places[firstPlace].pnt) > NEIGHBOURHOOD) return false;
    return true;
  }

  GCurve const& m_curve;
  Arr<double>* m_params;
  Arr<Place> m_places;
  Arr<Outline> m_boxes;
  bool m_found = false;
};
}  // namespace

bool findSelfIntersections(GCurve const& curve, double t0, double t1, Arr<double>* params) {
  return SelfIntersectionSearch(curve, params).run(t0, t1);
}
