/*
 * Gives the wildcard item an asterisk as its name and takes its description from a string table.
 */
#include "Resources/KRWildCardDescriptor.h"

#include "Internationalization/StringTableRegistry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWildCardDescriptor )

UKRWildCardDescriptor::UKRWildCardDescriptor()
{
	mDisplayName = NSLOCTEXT( "WildCardDescriptor", "DisplayName", "*" );
	mDescription = LOCTABLE( "Buildables_UI", "Splitters/Smart/AddItem/Any/Description" );
}
