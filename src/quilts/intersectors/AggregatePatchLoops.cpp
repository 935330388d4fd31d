#include "basalt/diagnostics/Reports.h"
#include "quilts/intersectors/SurfaceQuiltIntersector.h"
#include "quilts/loops/SurfaceQuiltLoop.h"

static char const A_SOURCE[] = "SurfaceQuiltIntersector";

// One call of doAggregate.
struct SurfaceQuiltIntersector::Aggregation {
  OwnerArr<SurfaceQuiltLoop>& patchLoops;
  Arr<SniAdjDesc>& descs;
  int numConsumed = 0;

  // Follows the joined ends from one patch loop and moves the curves into the chain. A closed chain ends where it began.
  Err takeChain(int first, bool reversed, int chainIdx, SurfaceQuiltLoop& chain, bool& hasBasePiece);

 private:
  void takeCurves(SurfaceQuiltLoop& patchLoop, bool reversed, SurfaceQuiltLoop& chain);
};

constexpr char const* LOGICAL_ERROR = "Logical error - failing this quilt intersection";

Err SurfaceQuiltIntersector::Aggregation::takeChain(int first, bool reversed, int chainIdx, SurfaceQuiltLoop& chain,
                                                    bool& hasBasePiece) {
  hasBasePiece = false;
  for (int i = first; i != -1;) {
    SniAdjDesc& desc = descs[i];
    if (!chain.isOpen() && desc.m_chainIdx == chainIdx) break;
    if (desc.m_chainIdx != -1) return A_FAIL(ERR_FAILURE, 8, "%s", LOGICAL_ERROR);
    hasBasePiece = hasBasePiece || patchLoops[i]->getPatchIdxs(0).first < 0;
    takeCurves(*patchLoops[i], reversed, chain);
    desc.m_chainIdx = chainIdx;
    ++numConsumed;
    SniAdjDesc::End const& exit = desc.m_ends[reversed ? 0 : 1];
    i = exit.m_adjLoop;
    reversed = exit.m_adjEnd != 0;
  }
  return ERR_SUCCESS;
}

void SurfaceQuiltIntersector::Aggregation::takeCurves(SurfaceQuiltLoop& patchLoop, bool reversed,
                                                      SurfaceQuiltLoop& chain) {
  if (reversed) patchLoop.flip();
  chain.takeCurves(patchLoop);
}

Err SurfaceQuiltIntersector::doAggregate(int nIsolated, int nDangling, bool baseConnectedOnly,
                                         OwnerArr<SurfaceQuiltLoop>& patchLoops, Arr<SniAdjDesc>& descs,
                                         OwnerArr<SurfaceQuiltLoop>& loops) {
  if (nDangling % 2 != 0)
    return A_FAIL(ERR_FAILURE, 8, "Something is wrong in my logic. Failing the whole quilt intersection");
  Aggregation aggregation{patchLoops, descs};
  for (SniAdjDesc const& desc : descs)
    if (desc.m_chainIdx == DUPLICATE) ++aggregation.numConsumed;

  auto const appendChain = [&](int first, bool reversed, bool open) {
    Owner<SurfaceQuiltLoop> chain(new SurfaceQuiltLoop);
    if (open) chain->clear();
    bool hasBasePiece;
    if (Err const err = aggregation.takeChain(first, reversed, loops.size(), *chain, hasBasePiece)) return err;
    if (!baseConnectedOnly || hasBasePiece) loops.append(std::move(chain));
    return ERR_SUCCESS;
  };

  loops.clear();
  int const numOpenChains = nDangling / 2 + nIsolated;
  for (int k = 0; k < descs.size() && loops.size() < numOpenChains; ++k) {
    bool const isStartJoined = descs[k].m_ends[0].m_adjLoop != -1, isEndJoined = descs[k].m_ends[1].m_adjLoop != -1;
    if (descs[k].m_chainIdx != -1 || (isStartJoined && isEndJoined)) continue;
    if (Err const err = appendChain(k, /*reversed=*/isStartJoined, /*open=*/true)) return err;
  }
  for (int k = descs.size() - 1; k >= 0 && aggregation.numConsumed < descs.size(); --k)
    if (descs[k].m_chainIdx == -1)
      if (Err const err = appendChain(k, /*reversed=*/false, /*open=*/false)) return err;
  return aggregation.numConsumed < descs.size() ? A_FAIL(ERR_FAILURE, 8, "%s", LOGICAL_ERROR) : ERR_SUCCESS;
}
