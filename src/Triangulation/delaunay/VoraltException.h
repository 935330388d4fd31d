// The end of a mesh generator run that can't go on.
#pragma once

class VoraltException {};

// The mesh would get too large, whichever way it is refined.
class MeshTooLarge : public VoraltException {};

// Warns when there is a message.
[[noreturn]] void abortVoralt(char const* message = nullptr);
