/*
 * Turns each outer edge loop of a face into a new curve loop at the same index, and treats a face
 * without outer loops as a failure.
 */
#include "gnodeutil/faces/CurveLoopsOfFace.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopArrays.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "OtherUtils";

Err collectCurveLoopsOfFaceEdges(Face const* face, OwnerArr<CurveLoop>& loops) {
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "collectCurveLoopsOfFaceEdges() is being abused by bad arguments");
  Arr<EdgeLoop const*> outer;
  face->getOuterLoops(&outer, nullptr);
  if (outer.empty())
    return A_FAIL(ERR_FAILURE, 8,
                  "Face::getOuterLoops() did not find a single outer loop. Eror in the utility or crazy face?");
  loops.resize(outer.size());
  // Fills from the last index down, so when a conversion fails, the loops at higher indices are
  // done and those at lower ones not yet begun.
  for (int i = outer.size() - 1; i >= 0; --i) {
    loops.set(i, new CurveLoop());
    if (convertEdgeLoopToCurveLoop(outer[i], loops[i]))
      return A_FAIL(ERR_FAILURE, 8, "convertEdgeLoopToCurveLoop() failed");
  }
  return ERR_SUCCESS;
}
