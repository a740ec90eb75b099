/*
 * Compares and filters player names regardless of case, going through FText so that letters beyond
 * A to Z are lowered too.
 */
#include "KRPlayerNames.h"

#include "Internationalization/Text.h"

namespace KRPlayerNames
{
	/** FString changes the case of A to Z only. */
	static FString ToLower( const FString& text ) { return FText::AsCultureInvariant( text ).ToLower().ToString(); }

	bool AreEqual( const FString& first, const FString& second ) { return ToLower( first ).Equals( ToLower( second ) ); }

	bool FitsFilter( const FString& name, const FString& filter )
	{
		TArray<FString> Words;
		ToLower( filter ).ParseIntoArrayWS( Words );
		// Each word must occur somewhere, in any order: "an bo" fits "Bob Hanna". A blank filter
		// fits every name.
		return !Words.ContainsByPredicate( [ Name = ToLower( name ) ]( const FString& word ) { return !Name.Contains( word, ESearchCase::CaseSensitive ); } );
	}
}
