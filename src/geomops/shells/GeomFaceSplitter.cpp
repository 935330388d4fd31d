/*
 * Holds what face splitters share: a version that must not be negative, and a default answer that
 * skips no split.
 */
#include "geomops/shells/GeomFaceSplitter.h"

#include "basalt/diagnostics/Crash.h"

static char const A_SOURCE[] = "GeomSplitter";

GeomFaceSplitter::GeomFaceSplitter(int version) {
  A_REQUIRE(version >= 0);
  m_version = version;
}

// Declared pure, yet derived destructors call it, so it needs this body.
GeomFaceSplitter::~GeomFaceSplitter() = default;

Err GeomFaceSplitter::shouldSkipSplit(Surface const*, bool* skip) const {
  if (skip) *skip = false;
  return ERR_SUCCESS;
}
