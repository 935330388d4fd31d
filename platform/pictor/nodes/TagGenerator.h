// Tags for nodes that no history names.
#pragma once

struct TagGenerator {
  // Never the same twice in a session.
  static int genNextTagId();
};
