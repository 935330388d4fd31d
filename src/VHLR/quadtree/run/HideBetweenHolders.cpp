/*
 * Lets holders hide each other's lines, pair by pair. hideLinesBetweenHolders walks the holders in
 * depth order and compares each with the earlier ones that overlap it in the view: lines are split
 * where they cross, cut where they pass through faces, and then tested piece by piece against the
 * faces, to be dropped or kept as hidden. Splitting has to come first, because the test judges a
 * whole piece by very few points. splitAndHideLineList splits and hides a separate list of lines
 * and keeps no hidden ones.
 */
#include "VHLR/quadtree/run/HideBetweenHolders.h"

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/GQuadTreeRectangle.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/HideByFaces.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/Planar.h"

namespace {

// Finds the holders that overlap others in the view.
class HoldersInView {
 public:
  explicit HoldersInView(Arr<HolderVHLR*> const& holders) : m_holders(holders), m_places(holders.size()) {
    Outline all;
    for (HolderVHLR const* holder : holders) all.add(holder->m_box);
    m_tree = makeViewTree(all, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, getDefaultVertexEps());
  }

  void add(int i) {
    m_places[i] = i;
    Outline const& box = m_holders[i]->m_box;
    m_tree->append(new GQuadTreeRectangle(box.m_min, box.m_max, &m_places[i]));
  }
  // Of those that were added, in their order.
  void find(Outline const& box, Arr<HolderVHLR*>& out) {
    out.clear();
    m_tree->find(GQuadTreeRectangle(box.m_min, box.m_max, /*object=*/nullptr), m_found);
    Arr<int> places;
    for (int i = 0; i < m_found.size(); ++i)
      places.append(*static_cast<int*>(static_cast<GQuadTreeRectangle*>(m_found[i])->getObject()));
    // The finds of the tree need not come in the order of the holders. Sorting their places
    // restores it.
    std::sort(places.begin(), places.end());
    for (int const place : places)
      if (overlapInView(m_holders[place]->m_box, box)) out.append(m_holders[place]);
  }

 private:
  Arr<HolderVHLR*> const& m_holders;
  // The tree holds pointers to these elements, so the array gets its full size in the constructor
  // and must not be resized.
  Arr<int> m_places;
  Owner<GQuadTree> m_tree;
  GFastArray m_found;
};

// Some of what is behind is in front of something.
bool reachesInFrontOf(HolderVHLR const& a, HolderVHLR const& b) { return a.m_box.m_max[2] > b.m_box.m_min[2]; }

// Whether the lines that one holder hides of another stay, as hidden lines.
bool keepsHiddenLines(AuxDataVHLR const& view, HolderVHLR const& hider, HolderVHLR const& hidden) {
  GDrawProvider const* const provider = view.getDrawProvider();
  if (!provider) return false;
  // Within one view other than the driver view, hidden lines are given up when the provider wants
  // halloed lines.
  if (hider.m_view == hidden.m_view && hider.m_view != getVHLRRunState().m_driverView && provider->wantsHalloedLines())
    return false;
  DBView const *const hiderView = hider.m_view->getDBView(), *const hiddenView = hidden.m_view->getDBView();
  GRepHolder const hiderRep(hider.m_rep), hiddenRep(hidden.m_rep);
  return provider->showsLinesItHides(hiderView, hiderRep) &&
         !provider->isPairExcluded(hiderView, hiderRep, nullptr, hiddenView, hiddenRep, nullptr) &&
         provider->getHiddenLineMode(view.getDBView(), hiddenRep) != 1;
}

}

void hideLinesBetweenHolders(Arr<HolderVHLR*> const& holders, AuxDataVHLR& view, VHLRProgressIndicator* progress) {
  bool const perspective = view.isPerspective();
  int first = 0;
  while (first < holders.size() && !holders[first]->m_rep) ++first;
  if (progress) progress->beginPhase(VHLRProgressIndicator::PHASE_HIDE, holders.size());
  if (first == holders.size()) return;

  HoldersInView nearer(holders);
  Arr<HolderVHLR*> overlapping, hiders;
  // Each pair comes up once, when the later of the two is reached, as only holders before i are in
  // the tree. Leading holders without m_rep are never added, so they take no part.
  for (int i = first + 1; i < holders.size(); ++i) {
    if (progress && !progress->step()) return;
    HolderVHLR& holder = *holders[i];
    nearer.add(i - 1);
    nearer.find(holder.m_box, overlapping);
    // Without lines in this holder there are no crossings to split at in either direction, but its
    // faces can still hide lines of the others below.
    if (!holder.m_lines.empty()) {
      for (HolderVHLR* other : overlapping) {
        // Depth ranges may interleave, so both directions are checked. With z from 2 to 5 for the
        // other and 4 to 9 for this one, 5 > 4 and 9 > 2, and both are split. With 0 to 3 and 4 to
        // 9 only the other is.
        if (reachesInFrontOf(*other, holder)) splitLinesAtCrossings(holder, *other, perspective, /*lines=*/nullptr);
        if (reachesInFrontOf(holder, *other)) splitLinesAtCrossings(*other, holder, perspective, /*lines=*/nullptr);
      }
    }
    // A line is tested against one holder after the other. Where one of them covers the outline of another, only the cuts
    // at its faces tell the stretch in front of both apart.
    hiders.clear();
    for (HolderVHLR* other : overlapping) {
      // A single overlapping holder needs no cuts in advance, as hideLinesByHolderFaces cuts at
      // the faces itself.
      if (overlapping.size() == 1 || !reachesInFrontOf(*other, holder)) continue;
      cutLinesAtHolderFaces(holder, *other, hiders, perspective);
      // The hiders decide whether a crossing is seen and marks the fillings there as crossed. A
      // holder that keeps the lines it hides is left out, and the others count only for the cuts
      // made after their own.
      if (!keepsHiddenLines(view, *other, holder)) hiders.append(other);
    }
    auto const hide = [&](HolderVHLR& hider, HolderVHLR& hidden) {
      if (reachesInFrontOf(hider, hidden))
        hideLinesByHolderFaces(hidden, hider, perspective, keepsHiddenLines(view, hider, hidden),
                               /*keepWhenFaceAsks=*/false, /*lines=*/nullptr);
    };
    for (HolderVHLR* other : overlapping) {
      hide(*other, holder);
      hide(holder, *other);
    }
  }
}

namespace {

struct SplitLine {
  int m_index;
  Arr<double> m_params;
};

void sortAndThin(Arr<double>& params) {
  sortDoubleArr(params);
  removeNearDuplicateParams(params);
}

class CrossingFinder {
 public:
  CrossingFinder(HolderVHLR const& target, HolderVHLR const& other, bool perspective)
      : m_isSameHolder(&target == &other), m_other(other), m_isPerspective(perspective) {}

  // In parameters of the view points, which are given out too.
  void find(LineVHLR const& line, Arr<double[3]>& pnts, Arr<double>& params) {
    params.clear();
    line.getViewPoints(pnts, m_isPerspective);
    double const tol = m_isPerspective || line.hasFlag(LineVHLR::OUTLINE) ? DOUBLE_EPS : m_eps;
    int numNew = 0;
    for (int i = pnts.size() - 1; i > 0; --i) {
      GQuadTreeLine const segment(/*owner=*/nullptr, pnts[i - 1], pnts[i], const_cast<LineVHLR*>(&line), i,
                                  pnts.size());
      if (!m_other.m_lineTree->find(segment, m_found)) continue;
      for (int k = m_found.size() - 1; k >= 0; --k) {
        auto const& other = *static_cast<GQuadTreeLine*>(m_found[k]);
        if (!isNear(segment, other) || !mayCut(line, *static_cast<LineVHLR*>(other.getObject()))) continue;
        int const before = params.size();
        segment.findIntersections(other, params, tol);
        numNew += params.size() - before;
        // Thinning in between limits the array to the distinct crossings plus about one such
        // batch, however many lines cross at the same places.
        if (numNew <= MAX_NEW_PARAMS) continue;
        sortAndThin(params);
        numNew = 0;
      }
    }
    if (!params.empty()) sortAndThin(params);
  }

 private:
  static constexpr int MAX_NEW_PARAMS = 100000;  // before a line that very many others cross is thinned out

  bool isNear(GQuadTreeLine const& segment, GQuadTreeLine const& other) const {
    for (int axis = 0; axis < 3; ++axis) {
      double lo, hi, otherLo, otherHi;
      segment.getMinMax(axis, &lo, &hi);
      other.getMinMax(axis, &otherLo, &otherHi);
      // In depth only one side is checked. For a segment with z from 3 to 4, another from 1 to 2
      // is wholly behind and is skipped, while one from 8 to 9 may hide it and stays.
      if (otherHi < lo - m_eps || (axis < 2 && otherLo > hi + m_eps)) return false;
    }
    return true;
  }
  bool mayCut(LineVHLR const& line, LineVHLR const& other) const {
    if (m_isSameHolder && (&line == &other || line.isSameHostEdge(other))) return false;
    return canObjectAffectLine(line, other);
  }

  bool m_isSameHolder;
  HolderVHLR const& m_other;
  bool m_isPerspective;
  double m_eps = getDefaultVertexEps();
  GFastArray m_found;
};

// The pieces of each line take its place.
void replaceByPieces(HolderVHLR& holder, OwnerArr<LineVHLR>& lines, Arr<SplitLine> const& splits, bool perspective) {
  // The splits must be in rising order of m_index, as splitLinesAtCrossings collects them, because
  // a single cursor runs through them.
  OwnerArr<LineVHLR> before;
  before.swap(lines);
  int next = 0;
  for (int i = 0; i < before.size(); ++i) {
    if (next == splits.size() || splits[next].m_index != i) {
      lines.append(std::move(before.slot(i)));
      continue;
    }
    Owner<LineVHLR> const line = std::move(before.slot(i));
    OwnerArr<LineVHLR> pieces;
    makePieces(*line, splits[next++].m_params, pieces, perspective, /*forceParametric=*/false,
               /*paramsArePieceLocal=*/true);
    // Later searches of the tree have to find the pieces too. This must come before appendAll,
    // which moves them away.
    if (line->isOccluding() && holder.m_lineTree)
      for (int k = pieces.size() - 1; k >= 0; --k) appendLineSegments(holder, *pieces[k], perspective);
    lines.appendAll(std::move(pieces));
  }
}

}

void splitLinesAtCrossings(HolderVHLR& target, HolderVHLR& other, bool perspective, OwnerArr<LineVHLR>* givenLines) {
  OwnerArr<LineVHLR>& lines = givenLines ? *givenLines : target.m_lines;
  if (lines.empty() || other.m_lines.empty()) return;
  target.ensureLineTree(perspective);
  other.ensureLineTree(perspective);

  CrossingFinder finder(target, other, perspective);
  Arr<double[3]> pnts;
  Arr<double> params;
  // Splits are collected first and carried out after the loop, since target and other may be the
  // same holder, whose lines and tree the search still uses.
  Arr<SplitLine> splits;
  for (int i = 0; i < lines.size(); ++i) {
    LineVHLR const& line = *lines[i];
    if (line.hasFlag(LineVHLR::EXCLUDED) || !overlapInView(line.m_viewBox, other.m_box) ||
        line.m_viewBox.m_min[2] > other.m_box.m_max[2])
      continue;
    finder.find(line, pnts, params);
    if (params.empty()) continue;
    if (perspective) perspectiveCorrectParams(pnts, params);
    splits.append({i, params});
  }
  if (!splits.empty()) replaceByPieces(target, lines, splits, perspective);
}

// The box must enclose the lines, since holders that are beside it in the view or wholly behind it
// aren't asked. New pieces of occluding lines go into the line tree of the owner.
void splitAndHideLineList(Arr<HolderVHLR*> const& holders, HolderVHLR& owner, Outline const& box,
                          OwnerArr<LineVHLR>& lines, bool perspective) {
  auto const mayHide = [&](HolderVHLR const& holder) {
    return holder.m_rep && overlapInView(holder.m_box, box) && holder.m_box.m_max[2] >= box.m_min[2];
  };
  for (HolderVHLR* holder : holders)
    if (mayHide(*holder)) splitLinesAtCrossings(owner, *holder, perspective, &lines);
  for (HolderVHLR* holder : holders)
    if (mayHide(*holder))
      hideLinesByHolderFaces(owner, *holder, perspective, /*keep=*/false, /*keepWhenFaceAsks=*/false, &lines);
}

// Needs at least one parameter: numLeft starts at 1, so an empty array would grow to one element.
// Comparing with the last value kept, not with the neighbour, turns 0, 0.6e-9 and 1.2e-9 into 0
// and 1.2e-9.
void removeNearDuplicateParams(Arr<double>& params) {
  int numLeft = 1;
  for (int i = 1; i < params.size(); ++i)
    if (params[i] > params[numLeft - 1] + DOUBLE_EPS) params[numLeft++] = params[i];
  params.resize(numLeft);
}
