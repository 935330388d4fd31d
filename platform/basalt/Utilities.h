// Validators, pixel grids, mesh graphs, progress and files.
#pragma once

#include "basalt/AFile.h"
#include "basalt/AProgressCtrl.h"
#include "basalt/FileNames.h"
#include "basalt/MeshGraph.h"
#include "basalt/PixelGrid.h"
#include "basalt/Validation.h"
