#include "curves/loops/RightSidedChain.h"

#include <vector>

#include "pictor/curves/GCurve.h"

A_CLASS(CurveInChainWrapper, ADDTable{8, 0, {}})

namespace {

using Wrappers = OwnerArr<CurveInChainWrapper const>;

// From the picked curve outwards.
struct PartialChain {
  Wrappers wrappers;
  std::vector<bool> reversed;

  void cut(int length) {
    wrappers.resize(length);
    reversed.resize(length);
  }
  int find(CurveInChainWrapper const& wanted) const {
    int i = wrappers.size() - 1;
    while (i >= 0 && !wrappers[i]->isSame(wanted)) --i;
    return i;
  }
};

// Walks away from the picked curve, first from its start, then from its end.
class ChainFollower {
 public:
  ChainFollower(CurveInChainWrapper const& picked, double const* normal, PickFilter const* filter, GView* view)
      : m_picked(picked), m_normal(normal), m_filter(filter), m_view(view), m_isOpen(picked.getCurve()->isBound()) {}

  void run() {
    for (int direction : {0, 1})
      if (m_isOpen) follow(direction);
  }
  bool isOpen() const { return m_isOpen; }
  PartialChain& getChain(int direction) { return m_chains[direction]; }

 private:
  void follow(int direction);
  bool endsAt(Wrappers const& nbrs, int i, int direction);
  int choose(CurveInChainWrapper const& current, int end, Wrappers const& candidates, int direction) const;

  CurveInChainWrapper const& m_picked;
  double const* m_normal;
  PickFilter const* m_filter;
  GView* m_view;
  bool m_isOpen;
  PartialChain m_chains[2];
};

void ChainFollower::follow(int direction) {
  CurveInChainWrapper const* current = &m_picked;
  int end = direction;
  bool reversed = false;
  while (true) {
    Wrappers nbrs, candidates;
    current->getNbrs(end, &nbrs, m_filter, m_view);
    for (int i = 0; i < nbrs.size(); ++i)
      if (!nbrs[i]->isSame(*current) && endsAt(nbrs, i, direction)) return;
    for (int i = 0; i < nbrs.size(); ++i)
      if (!nbrs[i]->isSame(*current)) candidates.append(nbrs.release(i));
    int const chosen = choose(*current, end, candidates, direction);
    if (chosen < 0) return;

    current = candidates[chosen];
    reversed ^= current->getNbrEnd() == end;
    end = 1 - current->getNbrEnd();
    m_chains[direction].wrappers.append(candidates.release(chosen));
    m_chains[direction].reversed.push_back(reversed);
  }
}

// Whether a neighbour is in the chain already, which is then cut to what the ring or the path consists of.
bool ChainFollower::endsAt(Wrappers const& nbrs, int i, int direction) {
  if (nbrs[i]->isSame(m_picked)) {
    bool const closes = nbrs[i]->getNbrEnd() != direction;
    m_chains[closes ? 1 - direction : direction].cut(0);
    if (closes) m_isOpen = false;
    return true;
  }
  for (int side : {0, 1}) {
    PartialChain& chain = m_chains[side];
    int const position = chain.find(*nbrs[i]);
    if (position < 0) continue;
    // The junction lies before this curve when the one before it is there as well.
    CurveInChainWrapper const& before = position > 0 ? *chain.wrappers[position - 1] : m_picked;
    bool liesBefore = false;
    for (int k = i + 1; k < nbrs.size(); ++k) liesBefore |= nbrs[k]->isSame(before);
    m_isOpen = side == direction;
    chain.cut(liesBefore ? position : position + 1);
    return true;
  }
  return false;
}

int ChainFollower::choose(CurveInChainWrapper const& current, int end, Wrappers const& candidates,
                          int direction) const {
  if (!m_normal) return candidates.size() == 1 ? 0 : -1;
  Arr<GCurve const*> curves;
  Arr<int> ends;
  for (int i = 0; i < candidates.size(); ++i) {
    curves.append(candidates[i]->getCurve());
    ends.append(candidates[i]->getNbrEnd());
  }
  // The chain keeps to its left, which lies to the right of the way backwards.
  XYZ const normal = direction == 0 ? XYZ(m_normal) : -XYZ(m_normal);
  return getIdxOfCurveThatBestFollowsChain(current.getCurve(), end, curves, ends, normal);
}

}

void computeRightSidedChain(CurveInChainWrapper const* picked, double const* normal, Wrappers* chain,
                            PickFilter const* filter, Arr<bool>* reversed, OwnerArr<GCurve>* curves, bool* isOpen,
                            int* pickedPosition, GView* view) {
  ChainFollower follower(*picked, normal, filter, view);
  follower.run();
  PartialChain &before = follower.getChain(0), &after = follower.getChain(1);
  int const position = before.wrappers.size();
  if (isOpen) *isOpen = follower.isOpen();
  if (pickedPosition) *pickedPosition = position;

  if (chain) chain->clear();
  if (reversed) reversed->clear();
  if (curves) curves->clear();
  auto const append = [&](Owner<CurveInChainWrapper const> wrapper, bool runsBackwards) {
    if (reversed) reversed->append(runsBackwards);
    if (curves) curves->append(wrapper->getCurve()->copy());
    if (chain) chain->append(std::move(wrapper));
  };
  auto const take = [](Wrappers& wrappers, int i) { return Owner<CurveInChainWrapper const>(wrappers.release(i)); };
  for (int i = position - 1; i >= 0; --i) append(take(before.wrappers, i), before.reversed[i]);
  append(picked->clone(), false);
  for (int i = 0; i < after.wrappers.size(); ++i) append(take(after.wrappers, i), after.reversed[i]);
}
