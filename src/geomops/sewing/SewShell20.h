// The second way to replace faces of a solid or shell by pieces of other faces. See SewShell.h for the first.
#pragma once

#include <cstdint>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;

// As SewShellDirFlag.
enum SewShellDirFlag_2_0 : int32_t {
  SSD20_NONE = 0,
  SSD20_AGAINST_NORMAL = 1,
  SSD20_ALONG_NORMAL = 2,
};

// The results are those of SewShell, but a boundary with a gap that can't be closed leaves the geometry as it is and counts
// as a success.
Err SewShell_2_0(Geometry* pGeom, Arr<Face const*> const* pTargetFaces, crs::Set<Face*> const* pFacesToReplace,
                 SewShellDirFlag_2_0 dirFlag);
