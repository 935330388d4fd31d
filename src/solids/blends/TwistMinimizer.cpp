/*
 * Joins the vertices of two loops so that the directions at matched vertices differ as little as
 * possible. The constructor does all the work: curveLoopToDirs makes one direction per vertex,
 * minimize() checks the cost of the search, and go() runs it. For each start that go() tries,
 * chooseMatches fills a table of choices by dynamic programming and readPartners reads the matches
 * back from it. Callers must check constructedOk() before using the pairs.
 */
#include "solids/blends/TwistMinimizer.h"

#include <algorithm>
#include <cstdint>
#include <limits>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"

static char const A_SOURCE[] = "VertexPair";

Err curveLoopToDirs(CurveLoop const* loop, Trf const* trf, Arr<XYZ>* dirs) {
  if (dirs) dirs->clear();
  if (!loop || !dirs) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for curveLoopToDirs.");
  auto const addChord = [&](XYZ chord) {
    if (trf) trf->transformVector(chord);
    dirs->append(chord);
  };
  for (Owner<GCurve> const& curve : loop->getCurves()) {
    XYZ ends[2];
    curve->getEnds(ends[0], ends[1]);
    addChord(ends[1] - ends[0]);
  }
  // The closing chord gives the last vertex of an open loop a direction too, so 3 curves give 4.
  // An empty loop has no ends to ask for.
  if (!loop->isOpen() || dirs->empty()) return ERR_SUCCESS;
  XYZ start, end;
  loop->first()->getEnd(0, start);
  loop->last()->getEnd(1, end);
  addChord(start - end);
  return ERR_SUCCESS;
}

TwistMinimizer::TwistMinimizer(CurveLoop const* loop1, Trf const* trf1, CurveLoop const* loop2, Trf const* trf2,
                               crs::Set<VertexPair>* vertexPairs)
    : m_pVertexPairs(vertexPairs) {
  if (curveLoopToDirs(loop1, trf1, &m_dirs1) || curveLoopToDirs(loop2, trf2, &m_dirs2)) return;
  m_loopsOpen = loop1->isOpen();
  if (loop2->isOpen() == m_loopsOpen) {
    minimize();
  } else {
    A_WARN(8, "loops must both be open or closed");
  }
}

void TwistMinimizer::minimize() {
  constexpr int MAX_RUNNING_TIME = 300000000, MAX_MEMORY = 100000000;
  m_secondHasMore = m_dirs2.size() > m_dirs1.size();
  m_numDirsMax = std::max(m_dirs1.size(), m_dirs2.size());
  m_numDirsMin = std::min(m_dirs1.size(), m_dirs2.size());

  // For closed loops of 1000 and 600 curves the time is 401 * 599 * 1000 = 240199000, which is
  // allowed.
  if (computeRunningTime(m_loopsOpen, m_numDirsMax, m_numDirsMin) <= MAX_RUNNING_TIME &&
      computeMemoryUsage(m_numDirsMax, m_numDirsMin) <= MAX_MEMORY)
    m_constructedOk = go() == ERR_SUCCESS;
  if (!m_constructedOk)
    A_WARN(5,
           "TwistMinimizer::go would exceed the maximum running time or memory usage, or it failed for some reason.");
}

namespace {

int multiplyClamped(int64_t a, int64_t b) {
  // The clamped value is above both limits in minimize(), so a product too large for int is still
  // refused.
  return static_cast<int>(std::min<int64_t>(a * b, std::numeric_limits<int>::max()));
}

bool areCountsValid(int numDirsMax, int numDirsMin) { return numDirsMin >= 1 && numDirsMin <= numDirsMax; }

}

int TwistMinimizer::computeRunningTime(bool loopsOpen, int numDirsMax, int numDirsMin) {
  if (!areCountsValid(numDirsMax, numDirsMin))
    return A_FAIL(0, 8, "Invalid input for TwistMinimizer::computeRunningTime.");
  return multiplyClamped(multiplyClamped(numDirsMax - numDirsMin + 1, numDirsMin - 1), loopsOpen ? 1 : numDirsMax);
}

int TwistMinimizer::computeMemoryUsage(int numDirsMax, int numDirsMin) {
  if (!areCountsValid(numDirsMax, numDirsMin))
    return A_FAIL(0, 8, "Invalid input for TwistMinimizer::computeMemoryUsage.");
  return multiplyClamped(numDirsMax - numDirsMin + 1, numDirsMin - 1);
}

// Of equal prices the greatest list of partners wins, whatever vertex it begins at.
Err TwistMinimizer::go() {
  // Counts of zero do get here: both estimates return 0 for them, which is within the limits.
  if (m_numDirsMin < 1) return ERR_FAILURE;
  // Closed loops have no fixed first vertex, so each vertex of the larger one is tried as the
  // start.
  int const numShifts = m_numDirsMax - m_numDirsMin + 1, numTrials = m_loopsOpen ? 1 : m_numDirsMax;
  Arr<double> costs(numShifts);
  Arr<Choice> choices((m_numDirsMin - 1) * numShifts);
  Arr<int> partners(m_numDirsMax), bestPartners;
  int bestOffset = 0;
  for (int offset = 0; offset < numTrials; ++offset) {
    double const price = chooseMatches(offset, costs, choices);
    if (price > m_price) continue;
    readPartners(choices, partners);
    if (price == m_price &&
        !std::lexicographical_compare(bestPartners.begin(), bestPartners.end(), partners.begin(), partners.end()))
      continue;
    m_price = price;
    bestPartners = partners;
    bestOffset = offset;
  }

  m_pVertexPairs->clear();
  for (int k = 0; k < m_numDirsMax; ++k) {
    int const larger = (bestOffset + k) % m_numDirsMax, smaller = bestPartners[k];
    // The vertex of the first loop comes first in a pair, whichever loop is larger.
    m_pVertexPairs->insert(m_secondHasMore ? VertexPair(smaller, larger) : VertexPair(larger, smaller));
  }
  return ERR_SUCCESS;
}

double TwistMinimizer::computePrice(int larger, int smaller) const {
  double const angle =
      m_secondHasMore ? vecAngle(m_dirs2[larger], m_dirs1[smaller]) : vecAngle(m_dirs1[larger], m_dirs2[smaller]);
  // Squaring favours several small twists over a large one: 0.2 and 0.2 cost 0.08, but 0.4 and 0
  // cost 0.16.
  return angle * angle;
}

// costs[j]: the least for the rows so far with at most j vertices of the larger loop passed over. The last vertices of both
// loops always go together.
double TwistMinimizer::chooseMatches(int offset, Arr<double>& costs, Arr<Choice>& choices) const {
  int const numShifts = costs.size(), last = m_numDirsMin - 1;
  std::fill(costs.begin(), costs.end(), 0.0);
  for (int row = 0; row < last; ++row)
    for (int j = 0; j < numShifts; ++j) {
      // One array serves all rows because j goes up: costs[j] is still from the row before,
      // costs[j - 1] already from this one. Vertices passed over add nothing, and a tie counts as
      // SKIP.
      double const matched = costs[j] + computePrice((offset + row + j) % m_numDirsMax, row);
      bool const isMatch = j == 0 || matched < costs[j - 1];
      costs[j] = isMatch ? matched : costs[j - 1];
      choices[row * numShifts + j] = isMatch ? MATCH : SKIP;
    }
  return costs[numShifts - 1] + computePrice((offset + m_numDirsMax - 1) % m_numDirsMax, last);
}

// Walks back from the last vertices. One that is passed over goes with the next of the smaller loop.
void TwistMinimizer::readPartners(Arr<Choice> const& choices, Arr<int>& partners) const {
  int const numShifts = m_numDirsMax - m_numDirsMin + 1, last = m_numDirsMin - 1;
  int i = last, j = numShifts - 1;
  // i + j falls by one each time, so each partner is written once. With 4 against 2 vertices and
  // MATCH, MATCH, SKIP in the table, the partners become 0, 0, 1, 1. Once i is below 0, the
  // remaining vertices go with 0.
  while (i >= 0 || j > 0) {
    bool const isSkipped = i < last && (i < 0 || choices[i * numShifts + j] == SKIP);
    partners[i + j] = isSkipped ? (i + 1) % m_numDirsMin : i;
    --(isSkipped ? j : i);
  }
}
