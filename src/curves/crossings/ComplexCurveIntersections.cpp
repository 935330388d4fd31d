// Curves of any kinds with each other: where their chords cross they are looked at more closely.
#include <algorithm>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSpans.h"
#include "curves/crossings/CurveContacts.h"
#include "curves/crossings/CurveIntersectionWorkers.h"
#include "curves/crossings/LinesIntersect3d.h"
#include "curves/distance/LineSegments.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

constexpr double LENGTH_BEYOND_ENDS = 0.1;

// A curve without ends is followed where the other one is.
Err cutIntoChords(CurvePair const& pair, double reach, CurveChords chords[2]) {
  IntersectedCurve const* const sides[2] = {&pair.first, &pair.second};
  bool const isEndless[2] = {CurveChords::isEndless(pair.first), CurveChords::isEndless(pair.second)};
  int const follower = isEndless[0] ? 0 : 1;
  if (Err const err = chords[1 - follower].init(*sides[1 - follower])) return err;
  if (isEndless[0] == isEndless[1]) return chords[follower].init(*sides[follower]);
  Outline box = chords[1 - follower].getBox();
  box.addMargin(reach);
  return chords[follower].init(*sides[follower], &box);
}

// Halves both curves where they come near each other, down to single chords, in the order of the first one and then of the
// second.
class ChordSearch {
 public:
  ChordSearch(CurveChords const chords[2], double tol, CurveContacts* contacts)
      : m_chords{&chords[0], &chords[1]}, m_tol(tol), m_contacts(*contacts) {}

  void run() {
    m_others.reserve(2 * m_chords[1]->size());
    m_others.push_back(getRun(1, 0, m_chords[1]->size()));
    search(0, m_chords[0]->size(), {0});
  }

 private:
  struct Run {
    int first, end;
    Outline box;
    int halves = -1;  // the first of them; -1 before it is asked for

    int size() const { return end - first; }
  };

  Run getRun(int side, int first, int end) const {
    Run run{.first = first, .end = end, .box = m_chords[side]->getBox(first, end)};
    if (isLast(side, first, end)) run.box.addMargin(LENGTH_BEYOND_ENDS);
    return run;
  }

  void search(int first, int end, std::vector<int> const& others) {
    Run const run = getRun(0, first, end);
    std::vector<int> near;
    for (int const other : others) findNear(run, other, &near);
    if (near.empty() || m_contacts.runTogether()) return;
    if (run.size() == 1) {
      for (int const other : near) cross(first, m_others[other].first);
      return;
    }
    int const middle = (first + end) / 2;
    search(first, middle, near);
    search(middle, end, near);
  }

  void findNear(Run const& run, int index, std::vector<int>* near) {
    Run const& other = m_others[index];
    if (!run.box.intersects(other.box, m_tol)) return;
    if (other.size() == 1 || other.size() < run.size()) return near->push_back(index);
    int const halves = getHalves(index);
    findNear(run, halves, near);
    findNear(run, halves + 1, near);
  }

  int getHalves(int index) {
    if (m_others[index].halves >= 0) return m_others[index].halves;
    int const first = m_others[index].first, end = m_others[index].end, middle = (first + end) / 2;
    m_others.push_back(getRun(1, first, middle));
    m_others.push_back(getRun(1, middle, end));
    return m_others[index].halves = int(m_others.size()) - 2;
  }

  // There a chord goes on beyond the curve's end, for longer than it may be itself.
  bool isLast(int side, int first, int end) const { return first == 0 || end == m_chords[side]->size(); }

  double getLength(int side, int i) const {
    return vecDist(m_chords[side]->getPoint(i), m_chords[side]->getPoint(i + 1));
  }

  GLine getLine(int side, int i) const {
    GLine line;
    (void)line.setEnds(m_chords[side]->getPoint(i), m_chords[side]->getPoint(i + 1));
    if (i == 0)
      line.boundCurve(-LENGTH_BEYOND_ENDS, line.getEndParam(1));
    else if (i == m_chords[side]->size() - 1)
      line.boundCurve(0, line.getEndParam(1) + LENGTH_BEYOND_ENDS);
    return line;
  }

  void cross(int i, int j) {
    if (m_contacts.runTogether()) return;
    double const lengths[2] = {getLength(0, i), getLength(1, j)};
    if (std::min(lengths[0], lengths[1]) < DOUBLE_EPS) return;
    GLine const lines[2] = {getLine(0, i), getLine(1, j)};
    double s[2];
    CompareSetResult const result =
        linesIntersect3d(&lines[0], &lines[1], /*bounded1=*/true, /*bounded2=*/true, m_tol, &s[0], &s[1]);
    if (result != CSR_POINTS && result != CSR_WHOLE_A) return;

    // Chords that are nearly parallel may cross far from where they run side by side, which is where the curves touch.
    double fractions[2] = {s[0] / lengths[0], s[1] / lengths[1]};
    bool const isAside = std::any_of(fractions, fractions + 2, [](double x) { return x < -1 || x > 2; });
    if (result == CSR_WHOLE_A || (isAside && !isLast(0, i, i + 1) && !isLast(1, j, j + 1)))
      findNearestOnSegments(m_chords[0]->getPoint(i), m_chords[0]->getPoint(i + 1), m_chords[1]->getPoint(j),
                            m_chords[1]->getPoint(j + 1), fractions);
    m_contacts.addCandidate(m_chords[0]->getParam(i + fractions[0]), m_chords[1]->getParam(j + fractions[1]));
  }

  CurveChords const* const m_chords[2];
  double const m_tol;
  CurveContacts& m_contacts;
  std::vector<Run> m_others;  // of the second curve; kept, as a box may go around all points of its run
};

}

CompareSetResult intersectComplexCurveWithCurve(CurvePair const& pair) {
  GCurve const &curve1 = *pair.first.curve, &curve2 = *pair.second.curve;
  if (curve1.isDegenerate(DOUBLE_EPS) || curve2.isDegenerate(DOUBLE_EPS))
    return A_FAIL(CSR_FAILURE, 5, "Degenerate input curve for intersectComplexCurveWithCurve.");
  bool coplanar, collinear;
  Plane plane;
  if (curvesAreCoplanar(&curve1, &curve2, &coplanar, &collinear, &plane)) return CSR_FAILURE;
  XYZ const normal = plane.getNorm();

  TessEpsCntrl const defaults;
  double const tol = 2 * defaults.getTessTol() + pair.getTol(defaults.getVertexEps());
  CurveChords chords[2];
  if (cutIntoChords(pair, tol, chords)) return CSR_FAILURE;
  if (!chords[1].haveLength()) return A_FAIL(CSR_FAILURE, 8, "Degenerate curve or excessive tessellation.");
  CurveContacts contacts(pair, &chords[0], &chords[1], /*pointSide=*/0, coplanar && !collinear ? &normal.x : nullptr);
  ChordSearch(chords, tol, &contacts).run();
  return contacts.report();
}
