#include "topology/copying/EdgeCopies.h"

#include "pictor/nodes/brep/GFace.h"
#include "pictor/nodes/brep/LoopEdges.h"

void EdgeCopy::clear(int side) {
  m_edge->setFace(side, nullptr);
  m_waits[side] = false;
}

void EdgeCopy::moveFaceToFirstSide() {
  if (m_edge->m_face[0]) return;
  m_edge->swapSides();
  std::swap(m_waits[0], m_waits[1]);
}

bool EdgeCopy::replaceFace(GFace const* source, GFace* copy) {
  int const side = m_edge->getSide(source);
  if (side < 0) return false;
  m_edge->setFace(side, copy);
  m_waits[side] = false;
  return true;
}

int EdgeCopy::clearWaitingSides() {
  int count = 0;
  for (int side : {0, 1}) {
    if (!m_waits[side]) continue;
    clear(side);
    ++count;
  }
  return count;
}

EdgeCopies::~EdgeCopies() {
  for (auto& [source, copy] : m_copies) copy.clearWaitingSides();
}

void EdgeCopies::dropMissingFaces() {
  for (auto& [source, copy] : m_copies) {
    copy.clearWaitingSides();
    copy.moveFaceToFirstSide();
  }
}

EdgeCopy* EdgeCopies::find(Edge const* source) {
  auto const found = m_copies.find(source);
  return found == m_copies.end() ? nullptr : &found->second;
}

int countEdges(GFace const& face) {
  int count = 0;
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    for ([[maybe_unused]] GEdge const* edge : LoopEdges(*loop)) ++count;
  return count;
}
