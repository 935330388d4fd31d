// How a Boolean of two faces names the edges that it makes.
#pragma once

struct FaceBooleanOptions {
  bool m_useOldEdgeWhenSplittingEdges = false;  // the first piece of an edge that is split stays the old edge
  // The working copies of the input faces and of their edges have numbers of their own in their history keys.
  bool m_useAuxFaceEdgeKeyWhenCopyingInputFaces = true;

  bool getUseOldEdgeWhenSplittingEdges() const { return m_useOldEdgeWhenSplittingEdges; }
  bool getUseAuxFaceEdgeKeyWhenCopyingInputFaces() const { return m_useAuxFaceEdgeKeyWhenCopyingInputFaces; }
  FaceBooleanOptions& setUseOldEdgeWhenSplittingEdges(bool use) {
    m_useOldEdgeWhenSplittingEdges = use;
    return *this;
  }
  FaceBooleanOptions& setUseAuxFaceEdgeKeyWhenCopyingInputFaces(bool use) {
    m_useAuxFaceEdgeKeyWhenCopyingInputFaces = use;
    return *this;
  }
};
