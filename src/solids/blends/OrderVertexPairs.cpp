/*
 * Turns an unordered set of vertex pairs into one ordered list of top vertices per bottom vertex.
 * extractOrderedVertexPairs gathers the partners by bottom vertex, then has sortVertexIndices
 * order each list in place, handing it the end of the list before. The walk begins at a list that
 * can be ordered without such help.
 */
#include "solids/blends/OrderVertexPairs.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "solids/blends/BlendSection.h"

static char const A_SOURCE[] = "CreateBlend";

namespace {

Arr<int> makeRange(int first, int count, int period) {
  Arr<int> range(count);
  for (int i = 0; i < count; ++i) range[i] = (first + i) % period;
  return range;
}

}

Err extractOrderedVertexPairs(crs::Set<VertexPair> const* vertexPairs, BlendSection const* bottom,
                              BlendSection const* top, Arr<Arr<int>>* orderedPairs) {
  if (!orderedPairs) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for extractOrderedVertexPairs");
  orderedPairs->clear();
  if (bottom->isSingleClosedCurve() || top->isSingleClosedCurve()) return ERR_BAD_ARGUMENTS;
  int const numBottom = bottom->getNumVertices(), numTop = top->getNumVertices();
  Arr<Arr<int>>& lists = *orderedPairs;
  lists.resize(numBottom);
  // With one bottom vertex the only list is 0 to numTop - 1; with one top vertex each list is just
  // 0. The pairs are not read.
  if (numBottom == 1 || numTop == 1) {
    for (Arr<int>& list : lists) list = makeRange(0, numTop, numTop);
    return ERR_SUCCESS;
  }
  for (VertexPair const& pair : *vertexPairs) {
    if (pair.first() < 0 || pair.first() >= numBottom || pair.second() < 0 || pair.second() >= numTop)
      return ERR_FAILURE;
    lists[pair.first()].append(pair.second());
  }

  // A list that doesn't go all the way round has a beginning of its own.
  int const first =
      std::find_if(lists.begin(), lists.end(), [&](Arr<int> const& list) { return list.size() < numTop; }) -
      lists.begin();
  // If all lists are full, nothing tells where to begin, so this fails.
  if (first == numBottom) return ERR_FAILURE;
  int last = -1;
  for (int k = 0; k < numBottom; ++k) {
    Arr<int>& list = lists[(first + k) % numBottom];
    if (list.empty() || sortVertexIndices(list, numTop, /*isClosed=*/!top->isOpen(), &list, last)) return ERR_FAILURE;
    last = list.back();
  }
  return ERR_SUCCESS;
}

Err sortVertexIndices(Arr<int> const& indices, int numVerts, bool isClosed, Arr<int>* sorted, int startIdx) {
  if (!sorted || (startIdx != -1 && (startIdx < 0 || startIdx >= numVerts)))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for sortVertexIndices");
  int const count = indices.size();
  if (count == 1) {
    *sorted = indices;
    return ERR_SUCCESS;
  }
  // A full closed list has no gap to start after, so startIdx decides: from 2 of 4 it becomes 2,
  // 3, 0, 1.
  if (count == numVerts) {
    *sorted = makeRange(isClosed && startIdx != -1 ? startIdx : 0, count, numVerts);
    return ERR_SUCCESS;
  }
  Arr<int> ascending = indices;
  std::sort(ascending.begin(), ascending.end());
  if (!isClosed) {
    *sorted = std::move(ascending);
    return ERR_SUCCESS;
  }
  if (std::adjacent_find(ascending.begin(), ascending.end()) != ascending.end())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Duplicate entries in list of indices to sort.");
  // The stretch may run over the end of the profile.
  int start = -1;
  // The start is the entry whose cyclic predecessor is absent. With 5 vertices, 0, 3, 4 skips 0,
  // as 4 comes before it, and starts at 3, giving 3, 4, 0. The rest is counted on from there, so
  // the entries must be one unbroken stretch.
  for (int i = 0; i < count && start < 0; ++i) {
    int const before = ascending[(i + count - 1) % count];
    if (ascending[i] != (before + 1) % numVerts) start = ascending[i];
  }
  if (start < 0 || start >= numVerts) return A_FAIL(ERR_FAILURE, 5, "sortVertexIndices: Invalid input!");
  *sorted = makeRange(start, count, numVerts);
  return ERR_SUCCESS;
}
