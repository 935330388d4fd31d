/*
 * Splits a face with several outer loops by moving each loop, together with its holes, to a copy
 * of the face. The outer loops are first put into a fixed order, then a tree built from them tells
 * for each hole the index of its outer loop. That index counts in the sorted order, so sorting has
 * to come before the tree and the matching. The same order decides which piece stays on the face
 * and how the history keys are numbered.
 */
#include "faceops/regions/SplitDisjointContours.h"

#include <algorithm>

#include "faceops/queries/LoopTreeNode.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

namespace {

struct OuterLoop {
  EdgeLoop* m_loop;
  UV m_firstPnt;
};

// From left to right, and upwards where loops start at one u. The loop right after such a run starts no run itself, whatever
// the next one's u: the history keys of existing documents count the pieces in this order.
void sortOuterLoops(Arr<EdgeLoop*>* loops) {
  std::vector<OuterLoop> order;
  for (EdgeLoop* const loop : *loops) {
    order.push_back({loop, {}});
    (void)loop->getFirstPnt(order.back().m_firstPnt);
  }
  auto const by = [](int coordinate) {
    return [coordinate](OuterLoop const& a, OuterLoop const& b) {
      return a.m_firstPnt[coordinate] < b.m_firstPnt[coordinate];
    };
  };
  // Stable, so loops that start at exactly the same u keep the order in which the face listed
  // them.
  std::stable_sort(order.begin(), order.end(), by(0));
  for (auto run = order.begin(); order.end() - run > 1;) {
    // The distance is taken from the first loop of the run, not from one neighbour to the next.
    // With starts at 0, 0.6 and 1.2 times DOUBLE_EPS the run holds two loops, though the third is
    // close to the second.
    auto const end = std::find_if(run, order.end(),
                                  [&](OuterLoop const& o) { return o.m_firstPnt.u - run->m_firstPnt.u > DOUBLE_EPS; });
    std::stable_sort(run, end, by(1));
    // With u values 0, 0, 1, 1, 1 the first run is loops 0 and 1, loop 2 is passed over, and only
    // loops 3 and 4 are sorted by v. A run of one passes over nothing, and a run that reaches the
    // end must not step beyond it.
    run = end - run > 1 && end != order.end() ? end + 1 : end;
  }
  for (int i = 0; i < loops->size(); ++i) (*loops)[i] = order[i].m_loop;
}

}

Err splitDisjointContoursIntoSeparateFaces(Face* face, Geometry* geom, bool keepFirstOnFace, bool addToGeometry,
                                           bool* split, Arr<Face*>* newFaces, int* historyCounter) {
  if (split) *split = false;
  if (newFaces) newFaces->clear();
  // If the geometry does not take the pieces, newFaces is the only way for the caller to get hold
  // of them.
  if (!face || !geom || (!addToGeometry && !newFaces)) return ERR_BAD_ARGUMENTS;
  if (face->numLoops() <= 1) return ERR_SUCCESS;
  Arr<EdgeLoop*> outerLoops, holes;
  face->getOuterLoops(&outerLoops, &holes);
  if (outerLoops.size() < 2) return ERR_SUCCESS;

  sortOuterLoops(&outerLoops);
  LoopTreeNode root;
  buildLoopTree(outerLoops, &root);
  Arr<int> outerLoopOfHole;
  for (EdgeLoop const* hole : holes) outerLoopOfHole.append(findInsideIdxInLoopTree(root, hole));

  for (int i = keepFirstOnFace ? 1 : 0; i < outerLoops.size(); ++i) {
    // Without a counter the key is the index, so it begins at 1 when the first piece stays. With a
    // counter at 5 and three outer loops, the two new pieces get 5 and 6 and the counter ends at
    // 7.
    FaceHist const hist(SplitFace, face->getTag(), historyCounter ? (*historyCounter)++ : i);
    Face* const piece = face->copy(&hist, geom, /*copyEnvelope=*/true, addToGeometry);
    if (!piece) return ERR_FAILURE;
    if (newFaces) newFaces->append(piece);
    if (outerLoops[i]->remapTo(piece, /*keepPoints=*/true)) return ERR_FAILURE;
    for (int k = 0; k < holes.size(); ++k) {
      if (outerLoopOfHole[k] == i && holes[k]->remapTo(piece, /*keepPoints=*/true)) return ERR_FAILURE;
    }
    // The copy came with the envelope of the whole face, which is too large for one piece.
    piece->updateEnvelope(/*updateLoops=*/false);
    if (split) *split = true;
  }
  if (keepFirstOnFace) {
    face->updateEnvelope(/*updateLoops=*/false);
  } else {
    geom->removeFace(face, /*makeInactive=*/true);
  }
  return ERR_SUCCESS;
}
