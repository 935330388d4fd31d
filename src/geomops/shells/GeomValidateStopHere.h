// The one place where all validation reports what it finds.
#pragma once

class GeomValidationInfo;
enum GeomValidateWarnType : int;

// Changes nothing. The record may be null.
void geomValidateStopHere(GeomValidateWarnType type, GeomValidationInfo const* info);
