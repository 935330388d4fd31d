#include "curves/crossings/EllipseContacts.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "basalt/containers/Sort.h"
#include "basalt/geometry/Periods.h"
#include "curves/Wave.h"

namespace {

// Looks at the first ellipse from where the other one is the unit circle. How far out it is changes steadily between the
// places where it stops rising or falling, so that between two of them lies one crossing or none.
class ContactFinder {
 public:
  ContactFinder(Ellipse2d const& ellipse, Ellipse2d const& other, double tol) : m_other(other), m_tol(tol) {
    m_seen = {other.toUnitCircle(ellipse.centre - other.centre), other.toUnitCircle(ellipse.a),
              other.toUnitCircle(ellipse.b)};
  }

  EllipseContacts run() {
    findTurns();
    EllipseContacts contacts;
    contacts.coincide = std::all_of(m_turns, m_turns + m_numTurns, [](Turn const& turn) { return turn.height == 0; });
    if (contacts.coincide) return contacts;
    for (int i = 0; i < m_numTurns; ++i) {
      Turn const &before = m_turns[(i + m_numTurns - 1) % m_numTurns], &turn = m_turns[i];
      Turn const& after = m_turns[(i + 1) % m_numTurns];
      if (isContact(before, turn, after)) contacts.angles.append(turn.angle);
      if (turn.height * after.height >= 0) continue;
      double const end = after.angle + (i + 1 == m_numTurns ? TWO_PI : 0);
      contacts.angles.append(putInRange(findCrossing(turn, after.height, end), 0, TWO_PI));
    }
    // With std::sort GCC 16 warns of steps that only long ranges take.
    stableInsertionSort(contacts.angles.m_items, contacts.angles.m_items + contacts.angles.size(), std::less<>());
    return contacts;
  }

 private:
  struct Turn {
    double angle;
    double height;  // 0 when the ellipses are within 1e-9
    double dist;    // between the ellipses, good when they are near
  };

  // Newton's steps, kept between the two turns. They start from where a cosine from one height to the other crosses zero.
  double findCrossing(Turn const& turn, double endHeight, double end) const {
    constexpr int MAX_STEPS = 100;
    constexpr double ACCURACY = 1e-15;
    double start = turn.angle;
    double t = start + (end - start) * std::acos((endHeight + turn.height) / (endHeight - turn.height)) / PI;
    for (int i = 0; i < MAX_STEPS; ++i) {
      double const cosine = std::cos(t), sine = std::sin(t);
      UV const seen = m_seen.centre + m_seen.a * cosine + m_seen.b * sine, moving = m_seen.b * cosine - m_seen.a * sine;
      double const height = getHeight(seen), step = height / (2 * vecDot2d(seen, moving));
      if (height == 0 || std::abs(step) <= ACCURACY * std::max(1.0, std::abs(t))) return height == 0 ? t : t - step;
      (height * turn.height > 0 ? start : end) = t;
      t = t - step > start && t - step < end ? t - step : (start + end) / 2;
    }
    return t;
  }
  static double getHeight(UV const& seen) { return vecLength2dSqr(seen) - 1; }

  void findTurns() {
    UV const &centre = m_seen.centre, &a = m_seen.a, &b = m_seen.b;
    Wave const slope = {2 * vecDot2d(centre, b), -2 * vecDot2d(centre, a), 2 * vecDot2d(a, b),
                        vecLength2dSqr(b) - vecLength2dSqr(a)};
    double angles[4] = {0};
    m_numTurns = std::max(slope.findRoots(angles), 1);  // all angles are alike when both are circles about one point
    for (int i = 0; i < m_numTurns; ++i) m_turns[i] = getTurn(angles[i]);
  }

  Turn getTurn(double angle) const {
    UV const seen = m_seen.pointAt(angle);
    double const height = getHeight(seen), dist = std::abs(height) / getSteepness(seen);
    return {angle, dist <= DOUBLE_EPS ? 0 : height, dist};
  }

  // How fast the height grows with the true distance.
  double getSteepness(UV const& seen) const {
    UV const &a = m_other.a, &b = m_other.b;
    UV const slope(b.v * seen.u - a.v * seen.v, a.u * seen.v - b.u * seen.u);
    return 2 * vecLength2d(slope) / std::abs(vecCross2d(a, b));
  }

  bool isContact(Turn const& before, Turn const& turn, Turn const& after) const {
    if (turn.height == 0) return before.height != 0;
    return turn.dist <= m_tol && turn.height * before.height > 0 && turn.height * after.height > 0 &&
           std::abs(turn.height) < std::min(std::abs(before.height), std::abs(after.height));
  }

  Ellipse2d const& m_other;
  double m_tol;
  Ellipse2d m_seen;
  Turn m_turns[4];
  int m_numTurns = 0;
};

}

UV Ellipse2d::toUnitCircle(UV const& vec) const {
  double const area = vecCross2d(a, b);
  return UV(vecCross2d(vec, b) / area, vecCross2d(a, vec) / area);
}

EllipseContacts findEllipseContacts(Ellipse2d const& ellipse, Ellipse2d const& other, double tol) {
  return ContactFinder(ellipse, other, tol).run();
}
