// The end of a mesh generator run that can't go on.
#pragma once

class VoraltException {};

// Warns when there is a message. Logs are searched for these texts, which therefore name steps that have other names
// now.
[[noreturn]] void abortVoralt(char const* message = nullptr);
