// Text files for people who look into a build. They only ever grow, and a file that can't be opened is passed over.
#pragma once

#include "builders/tessellated/ShapeBuildLog.h"
#include "builders/tessellated/TessShapeFactory.h"

// Files go into the journal directory under the given name; without a name the text goes to the debug output.
//
// The level is that of TessDebugModes::getLogLevel: 1 a summary, 2 with the issue types of each set, 3 with every issue.
void dumpShapeBuildLog(ShapeBuildLog const& log, AString const& logName, AString const& logFileName, int logLevel);

// Adds a face set as it came to the log of sets that gave no geometry, when a debug mode asks for that.
void logFaceSetResult(AString const& logName, TessShapeFactory::Mode mode, Err result, int faceSetIndex,
                      Arr<TessFaceDesc> const& faceSet, bool hasInvalidData, bool isSolid, int builtFaceCount);
