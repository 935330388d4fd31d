// Validators, pixel grids, mesh graphs, progress and files.
#pragma once

#include "basalt/diagnostics/Validation.h"
#include "basalt/geometry/MeshGraph.h"
#include "basalt/planar/PixelGrid.h"
#include "basalt/system/AFile.h"
#include "basalt/system/AProgressCtrl.h"
#include "basalt/system/FileNames.h"
