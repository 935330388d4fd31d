// Curves of any kinds with each other: where their chords cross they are looked at more closely.
#include <algorithm>
#include <cmath>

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

// The chords of a curve as lines, the first and the last one drawn out beyond the curve's end.
class ChordLines {
 public:
  explicit ChordLines(CurveChords const& chords) : m_chords(chords), m_records(chords.size()) {}

  int size() const { return m_chords.size(); }
  double getLength(int i) const { return vecDist(m_chords.getPoint(i), m_chords.getPoint(i + 1)); }

  void getLine(int i, GLine* line) const {
    (void)line->setEnds(m_chords.getPoint(i), m_chords.getPoint(i + 1));
    if (i == 0)
      line->boundCurve(-LENGTH_BEYOND_ENDS, line->getEndParam(1));
    else if (i == size() - 1)
      line->boundCurve(0, line->getEndParam(1) + LENGTH_BEYOND_ENDS);
  }
  SegmentRecord const& getRecord(int i) {
    if (!m_records[i].isFilled) {
      GLine line;
      getLine(i, &line);
      m_records[i] = SegmentRecord(line);
    }
    return m_records[i];
  }
  Outline getBox(int i) const {
    Outline box;
    for (int k = 0; k < 2; ++k) box.addPoint(m_chords.getPoint(i + k));
    if (i == 0 || i == size() - 1) box.addMargin(LENGTH_BEYOND_ENDS);
    return box;
  }

 private:
  CurveChords const& m_chords;
  std::vector<SegmentRecord> m_records;
};

// Boxes around runs of chords, so that few of them have to be compared.
class ChordTree {
 public:
  explicit ChordTree(ChordLines const& lines) : m_lines(lines) { build(0, lines.size()); }

  // In the order of the chain.
  void findNear(Outline const& box, double reach, Arr<int>* found) const {
    findNear(0, 0, m_lines.size(), box, reach, found);
  }

 private:
  static constexpr int MAX_CHORDS_IN_LEAF = 4;

  struct Node {
    Outline box;
    int second = -1;  // child; the first one follows its parent
  };

  int build(int first, int end) {
    int const node = static_cast<int>(m_nodes.size());
    m_nodes.emplace_back();
    Outline box;
    if (end - first <= MAX_CHORDS_IN_LEAF) {
      for (int i = first; i < end; ++i) box.add(m_lines.getBox(i));
    } else {
      int const middle = (first + end) / 2;
      build(first, middle);
      int const second = build(middle, end);
      m_nodes[node].second = second;
      box = m_nodes[node + 1].box;
      box.add(m_nodes[second].box);
    }
    m_nodes[node].box = box;
    return node;
  }

  void findNear(int node, int first, int end, Outline const& box, double reach, Arr<int>* found) const {
    if (!m_nodes[node].box.intersects(box, reach)) return;
    if (m_nodes[node].second < 0) {
      for (int i = first; i < end; ++i) found->append(i);
      return;
    }
    int const middle = (first + end) / 2;
    findNear(node + 1, first, middle, box, reach, found);
    findNear(m_nodes[node].second, middle, end, box, reach, found);
  }

  ChordLines const& m_lines;
  std::vector<Node> m_nodes;
};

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

class ChordSweep {
 public:
  ChordSweep(CurveChords const chords[2], double tol, CurveContacts* contacts)
      : m_chords{&chords[0], &chords[1]},
        m_lines{ChordLines(chords[0]), ChordLines(chords[1])},
        m_tol(tol),
        m_contacts(*contacts) {}

  void run() {
    ChordTree const tree(m_lines[1]);
    Arr<int> near;
    for (int i = 0; i < m_lines[0].size(); ++i) {
      near.clear();
      tree.findNear(m_lines[0].getBox(i), m_tol, &near);
      if (near.empty()) continue;
      m_lines[0].getLine(i, &m_line1);
      for (int const j : near) {
        cross(i, j);
        if (m_contacts.runTogether()) return;
      }
    }
  }

 private:
  void cross(int i, int j) {
    m_lines[1].getLine(j, &m_line2);
    double s[2];
    CompareSetResult const result =
        linesIntersect3d(&m_line1, &m_line2, /*bounded1=*/true, /*bounded2=*/true, m_tol, &s[0], &s[1],
                         /*overlap=*/nullptr, &m_lines[0].getRecord(i), &m_lines[1].getRecord(j));
    if (result != CSR_POINTS && result != CSR_WHOLE_A) return;
    double const lengths[2] = {m_lines[0].getLength(i), m_lines[1].getLength(j)};
    if (std::min(lengths[0], lengths[1]) < DOUBLE_EPS) return;

    // Chords that are nearly parallel may cross far from where they run side by side, which is where the curves touch.
    double fractions[2] = {s[0] / lengths[0], s[1] / lengths[1]};
    bool const isAside = std::any_of(fractions, fractions + 2, [](double x) { return x < -1 || x > 2; });
    if (result == CSR_WHOLE_A || (isAside && !isAtEnd(i, j)))
      findNearestOnSegments(m_chords[0]->getPoint(i), m_chords[0]->getPoint(i + 1), m_chords[1]->getPoint(j),
                            m_chords[1]->getPoint(j + 1), fractions);
    m_contacts.addCandidate(m_chords[0]->getParam(i + fractions[0]), m_chords[1]->getParam(j + fractions[1]));
  }

  // There a chord goes on for longer than it may be itself.
  bool isAtEnd(int i, int j) const {
    return i == 0 || i == m_lines[0].size() - 1 || j == 0 || j == m_lines[1].size() - 1;
  }

  CurveChords const* const m_chords[2];
  ChordLines m_lines[2];
  double const m_tol;
  CurveContacts& m_contacts;
  GLine m_line1, m_line2;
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
  if (Err const err = cutIntoChords(pair, tol, chords)) return err == ERR_OUTSIDE ? CSR_DISJOINT : CSR_FAILURE;
  if (!(chords[1].findLongest() > DOUBLE_EPS))
    return A_FAIL(CSR_FAILURE, 8, "Degenerate curve or excessive tessellation.");
  CurveContacts contacts(pair, &chords[0], &chords[1], /*pointSide=*/0, coplanar && !collinear ? &normal.x : nullptr);
  ChordSweep(chords, tol, &contacts).run();
  return contacts.report();
}
