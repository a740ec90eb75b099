#pragma once

#include "Misc/DateTime.h"
#include "Misc/Optional.h"

/** Converts seconds since 1970 that come from outside into a date. Returns no value if they lie outside the calendar. */
inline TOptional<FDateTime> KRDateFromUnixSeconds( int64 seconds )
{
	if( seconds < FDateTime::MinValue().ToUnixTimestamp() || seconds > FDateTime::MaxValue().ToUnixTimestamp() )
	{
		return {};
	}
	return FDateTime::FromUnixTimestamp( seconds );
}
