// The side edges of a blend between two profiles.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Objects.h"
#include "solids/blends/VertexPair.h"

// A mapping that can be stored. Nothing is checked here: ask validateVertexPairSet.
class VtxConnections {
  A_RUNTIME_PLAIN(VtxConnections)

 public:
  VtxConnections() = default;

  crs::Set<VertexPair> const& getVertexPairSet() const { return m_vtxPairSet; }
  crs::Set<VertexPair>* getVertexPairSetFW() { return &m_vtxPairSet; }  // FW: for writing
  void dbgDumpVertexPairs(AString const* prefix = nullptr, AString const* suffix = nullptr) const;

 private:
  crs::Set<VertexPair> m_vtxPairSet;
};

// To the debug output, between the two texts.
void dbgDumpVertexPairSet(crs::Set<VertexPair> const* pairs, AString const* prefix = nullptr,
                          AString const* suffix = nullptr);
void dbgDumpVertexPairArr(Arr<VertexPair> const* pairs, AString const* prefix = nullptr,
                          AString const* suffix = nullptr);
