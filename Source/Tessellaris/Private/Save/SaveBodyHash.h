#pragma once

#include "Misc/SecureHash.h"

/** Returns the checksum that a save's header holds for its compressed body. */
inline FMD5Hash HashSaveBody( const uint8* bytes, int64 num )
{
	FMD5 Digest;
	Digest.Update( bytes, num );
	FMD5Hash Hash;
	Hash.Set( Digest );
	return Hash;
}
