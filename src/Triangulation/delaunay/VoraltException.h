// The end of a mesh generator run that can't go on.
#pragma once

class VoraltException {};

// Warns when there is a message.
[[noreturn]] void abortVoralt(char const* message = nullptr);
