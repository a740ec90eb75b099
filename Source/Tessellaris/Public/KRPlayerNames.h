#pragma once

#include "CoreMinimal.h"

/** Compares names that players have typed, without regard to upper and lower case in any script. */
namespace KRPlayerNames
{
	TESSELLARIS_API bool AreEqual( const FString& first, const FString& second );

	/** Returns whether a name contains each word of a filter, in any order. An empty filter fits every name. */
	TESSELLARIS_API bool FitsFilter( const FString& name, const FString& filter );
}
