// The surfaces that split the faces of a geometry, one after the other.
#pragma once

#include <cstdint>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class HistForSplittingEdgeGenerator;
class Surface;

class GeomFaceSplitter {
 public:
  virtual ~GeomFaceSplitter() = 0;

  virtual bool allSplitsDone() = 0;
  virtual Err advanceToNextSplit() = 0;
  // Hands over the surface of the current split.
  virtual Err getSplittingSurface(Owner<Surface>* surface) = 0;
  // Hands over what names the edges along which the face with that tag is split; empty: their own keys.
  virtual Err getHistForSplittingEdgeGenerator(int faceTag, Owner<HistForSplittingEdgeGenerator>* generator) = 0;
  virtual Err shouldSkipSplit(Surface const* surface, bool* skip) const;  // here: no

 protected:
  explicit GeomFaceSplitter(int version = 0);  // not negative
  GeomFaceSplitter(GeomFaceSplitter const&) = default;
  GeomFaceSplitter& operator=(GeomFaceSplitter const&) = default;
  int getVersion() const { return m_version; }

 private:
  int32_t m_version = 0;
};
