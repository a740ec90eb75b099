/*
 * Rejects a loaded element count that is negative or cannot fit into the remaining bytes.
 */
#include "Save/KRArchiveCount.h"

#include "Serialization/Archive.h"

bool CheckArchiveCount( FArchive& ar, int64 num, int64 minBytesEach )
{
	if( ar.IsLoading() && !ar.IsError() )
	{
		const int64 TotalSize = ar.TotalSize();
		const bool IsBounded = TotalSize != INDEX_NONE && minBytesEach > 0;
		// With 100 bytes left and 8 for each element, 12 passes and 13 fails. Dividing avoids an
		// overflow of the product.
		if( num < 0 || ( IsBounded && num > ( TotalSize - ar.Tell() ) / minBytesEach ) )
		{
			ar.SetError();
		}
	}
	return !ar.IsError();
}
