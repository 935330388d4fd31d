// The tags of the faces that were merged into one face of a result.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Objects.h"

class AbsorbedTags {
  A_RUNTIME_PLAIN(AbsorbedTags)

  Arr<int>& getTags() { return m_absorbedTags; }  // in the order of the merges
  Arr<int> const& getTags() const { return m_absorbedTags; }

 private:
  Arr<int> m_absorbedTags;
};
