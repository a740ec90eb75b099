#pragma once

#include "CoreMinimal.h"

class FArchive;

/**
 * Checks a count that was just read from an archive, before any memory is allocated for it.
 *
 * Returns false, with the archive's error flag set, if the count is negative or the remaining bytes cannot hold that many elements of
 * minBytesEach bytes. If the archive does not know its size, only the sign is checked, and the caller needs a limit of its own.
 * Also returns false if the archive has failed before. A saving archive accepts every count.
 */
[[nodiscard]] TESSELLARIS_API bool CheckArchiveCount( FArchive& ar, int64 num, int64 minBytesEach = 1 );
