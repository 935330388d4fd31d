// Chooses between the rules by which two edges are found to cross.
#pragma once

#include "basalt/containers/Owner.h"

// Null, or a version of at least 1: the current rules. Below 1: those by which older documents were judged.
class EdgesIntersectVersion {
 public:
  int getVersion() const { return m_version; }

 private:
  friend void getEdgeLoopIntersectsSelfOLDVersionForIntersectsSelf(int version, Owner<EdgesIntersectVersion>* out);
  friend void getEdgesIntersectVersionForEdgeLoopIntersectsSelfOLD(int version, Owner<EdgesIntersectVersion>* out);
  explicit EdgesIntersectVersion(int version) : m_version(version) {}

  int m_version;
};
