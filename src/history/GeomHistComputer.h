// What copies and projections ask for the history keys of the elements that they make.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Arr.h"

// The kind of element whose keys are asked for.
enum GeomHistType : int {
  GHT_OTHER = 0,
  GHT_EDGE = 1,
  GHT_FACE = 2,
  GHT_GEOMETRY = 3,  // the geometry's own tag
};

class GeomHistComputer {
 public:
  // The keys of an element made from the one with this tag. ERR_NOT_APPLICABLE: no keys, the maker's own rule holds.
  virtual Err computeKeys(GeomHistType type, int sourceTag, Arr<int>* keys) const = 0;
  // Whether new elements take over the tags of their sources and need no keys.
  virtual bool getDuplicateTags() const { return false; }

 protected:
  ~GeomHistComputer() = default;
};

class GeomHistComputerNoHistory : public GeomHistComputer {
 public:
  Err computeKeys(GeomHistType, int, Arr<int>*) const override { return ERR_NOT_APPLICABLE; }
};

class GeomHistComputerCopyTags : public GeomHistComputerNoHistory {
 public:
  bool getDuplicateTags() const override { return true; }
};
