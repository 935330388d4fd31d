// How the open flag of a loop is held against its curves.
#pragma once

enum OpenFlagValidationType : int {
  ValidateNever = 0,
  ValidateIfOpen = 1,    // a loop flagged open must not close
  ValidateIfClosed = 2,  // a loop flagged closed must close
  ValidateAlways = 3
};
