/*
 * Reads HTTP header values and text bodies, builds the answer for bad parameters, and converts
 * names, account ids and the query magic for the dedicated server. The header parser passes one
 * cursor from token to token, and the character on which a token stops decides what comes next.
 * Text in a few common charsets is decoded directly, and the rest goes to the ICU library. The two
 * account id functions mirror each other and have to change together.
 */
#include "Server/HTTPUtilities.h"

#include "Containers/StringConv.h"
#include "Dom/JsonObject.h"
#include "HAL/IConsoleManager.h"
#include "JsonObjectConverter.h"
#include "Misc/Parse.h"
#include "Misc/ScopeExit.h"
#include "Online/KROnlineAccounts.h"
#include "UObject/UnrealType.h"

#include <unicode/ucnv.h>

static TAutoConsoleVariable<FString> CVarQueryMagicHeader( TEXT( "net.DS.QueryMagicHeader" ), FString(), TEXT( "Prefix for the dedicated server" ) );

// Written for an invalid account id and read back as one, so that such an id survives the round
// trip.
static constexpr const TCHAR* InvalidAccountIdText = TEXT( "INVALID" );

static void SkipHeaderWhitespace( const TCHAR*& cursor )
{
	while( FChar::IsWhitespace( *cursor ) )
	{
		++cursor;
	}
}

/** Reads a quoted or a bare token. A quote that is never closed gives an empty token and leaves the cursor on it, which ends the parse. */
static FString ReadHeaderToken( const TCHAR*& cursor )
{
	FString Token;
	SkipHeaderWhitespace( cursor );
	if( *cursor == TEXT( '"' ) )
	{
		int32 NumRead = 0;
		cursor += FParse::QuotedString( cursor, Token, &NumRead ) ? NumRead : 0;
		SkipHeaderWhitespace( cursor );
		return Token;
	}
	// Blanks inside a bare token are dropped too, so "a b" becomes "ab".
	for( ; *cursor && *cursor != TEXT( ';' ) && *cursor != TEXT( '=' ); ++cursor )
	{
		if( !FChar::IsWhitespace( *cursor ) )
		{
			Token.AppendChar( *cursor );
		}
	}
	return Token;
}

void HTTPUtilities::ParseHeaderValue( const FString& headerValue, FString& out_value, TMap<FString, FString>& out_attributes )
{
	if( headerValue.IsEmpty() )
	{
		return;
	}
	const TCHAR* Cursor = *headerValue;
	out_value = ReadHeaderToken( Cursor );
	// For 'text/plain; charset="utf-8"; x' the value is text/plain, charset maps to utf-8 and x to
	// an empty text. A repeated name replaces the earlier value, and any character other than a
	// semicolon after an attribute ends the parse.
	while( *Cursor == TEXT( ';' ) )
	{
		const FString Name = ReadHeaderToken( ++Cursor );
		out_attributes.Add( Name, *Cursor == TEXT( '=' ) ? ReadHeaderToken( ++Cursor ) : FString() );
	}
}

static bool DecodeWithConverter( const ANSICHAR* bytes, int32 numBytes, const FString& charset, FString& out_text )
{
	TArray<ANSICHAR> Name;
	for( const TCHAR Character : charset )
	{
		// A plain cast would cut U+0141 down to 'A' and could turn a foreign name into a known
		// one; a question mark prevents that.
		Name.Add( Character > 127 ? '?' : ANSICHAR( Character ) );
	}
	Name.Add( '\0' );
	// The library looks for an unknown name among its data files, so a name must not be a path.
	if( charset.Contains( TEXT( "/" ) ) || charset.Contains( TEXT( "\\" ) ) )
	{
		return false;
	}

	UErrorCode Status = U_ZERO_ERROR;
	UConverter* const Converter = ucnv_open( Name.GetData(), &Status );
	if( U_FAILURE( Status ) )
	{
		return false;
	}
	ON_SCOPE_EXIT { ucnv_close( Converter ); };

	// The first call has no buffer and only measures, so the overflow error is expected here.
	const int32 Length = ucnv_toUChars( Converter, nullptr, 0, bytes, numBytes, &Status );
	if( U_FAILURE( Status ) && Status != U_BUFFER_OVERFLOW_ERROR )
	{
		return false;
	}
	// The library does nothing while the status holds an error, so it must be reset before the
	// real conversion.
	Status = U_ZERO_ERROR;
	TArray<UChar> Units;
	Units.SetNumUninitialized( Length + 1 );
	ucnv_toUChars( Converter, Units.GetData(), Units.Num(), bytes, numBytes, &Status );
	if( U_FAILURE( Status ) )
	{
		return false;
	}
	out_text = FString( Length, Units.GetData() );
	return true;
}

// Charset names are compared without regard to case, and an empty one means iso-8859-1. Returns
// false, with the output untouched, if the converter fails.
bool HTTPUtilities::DecodeTextPayload( const TArray<uint8>& bytes, const FString& charset, FString& out_text )
{
	const ANSICHAR* const Data = reinterpret_cast<const ANSICHAR*>( bytes.GetData() );
	if( charset == TEXT( "us-ascii" ) )
	{
		const FANSIToTCHAR Text( Data, bytes.Num() );
		out_text = FString( Text.Length(), Text.Get() );
		return true;
	}
	if( charset == TEXT( "utf-8" ) )
	{
		// One zero byte at the end counts as a terminator and not as text.
		const bool IsTerminated = !bytes.IsEmpty() && bytes.Last() == 0;
		const FUTF8ToTCHAR Text( Data, bytes.Num() - ( IsTerminated ? 1 : 0 ) );
		out_text = FString( Text.Length(), Text.Get() );
		return true;
	}
	if( charset == TEXT( "UTF-16LE" ) )
	{
		out_text.Reset( bytes.Num() / 2 );
		// The low byte comes first, so 3A 04 gives U+043A; an odd last byte is ignored.
		for( int32 Index = 0; Index + 1 < bytes.Num(); Index += 2 )
		{
			out_text.AppendChar( TCHAR( bytes[ Index ] | bytes[ Index + 1 ] << 8 ) );
		}
		return true;
	}
	return DecodeWithConverter( Data, bytes.Num(), charset.IsEmpty() ? FString( TEXT( "iso-8859-1" ) ) : charset, out_text );
}

FKRServerErrorResponse HTTPUtilities::CreateMissingParametersResponse(
	const TArray<FString>& missingParameters, const TMap<FString, FString>& invalidParameters, const TArray<FString>& additionalErrors )
{
	TArray<TSharedPtr<FJsonValue>> MissingJson;
	for( const FString& Name : missingParameters )
	{
		MissingJson.Add( MakeShared<FJsonValueString>( Name ) );
	}
	const TSharedRef<FJsonObject> InvalidJson = MakeShared<FJsonObject>();
	TArray<FString> InvalidLines;
	for( const auto& Parameter : invalidParameters )
	{
		InvalidJson->SetStringField( Parameter.Key, Parameter.Value );
		InvalidLines.Add( FString::Printf( TEXT( "%s: %s" ), *Parameter.Key, *Parameter.Value ) );
	}

	const TCHAR* const LineFeed = TEXT( "\n" );
	// The message lists everything for a human reader, while ErrorData repeats only the missing
	// and invalid parameters for programs.
	FKRServerErrorResponse Response = FKRServerErrorResponse::Error( TEXT( "missing_params" ),
		FString::Printf(
			TEXT(
				"The Request is missing the Required Parameters needed to Execute the Function, or they are in the Invalid Format.\nInvalid Parameters:\n%s\nMissing Parameters:\n%s\nAdditional Errors:\n%s" ),
			*FString::Join( InvalidLines, LineFeed ), *FString::Join( missingParameters, LineFeed ), *FString::Join( additionalErrors, LineFeed ) ) );
	Response.ErrorData = MakeShared<FJsonObject>();
	Response.ErrorData->SetArrayField( TEXT( "missingParameters" ), MissingJson );
	Response.ErrorData->SetObjectField( TEXT( "invalidParameters" ), InvalidJson );
	return Response;
}

FString DedicatedServerUtilities::ConvertPropertyNameForServerAPI( const FProperty* property )
{
	FString Name = property->GetOwnerStruct()->GetAuthoredNameForField( property );
	// "bOutSuccess" has to lose its "b" first, as only then it begins with "Out"; the result is
	// "success".
	if( CastField<FBoolProperty>( property ) )
	{
		Name.RemoveFromStart( TEXT( "b" ) );
	}
	for( const TCHAR* const Prefix : { TEXT( "Out" ), TEXT( "In" ), TEXT( "out_" ) } )
	{
		Name.RemoveFromStart( Prefix );
	}
	return FJsonObjectConverter::StandardizeCase( Name );
}

void DedicatedServerUtilities::GetServerQueryProtocolMagic( uint32& out_magic, int32& out_numBits )
{
	const FString Digits = CVarQueryMagicHeader.GetValueOnAnyThread();
	out_numBits = Digits.Len();
	out_magic = 0;
	// The setting is read as binary digits, highest first: "1011" gives 1, 2, 5 and then 11, with
	// 4 bits. A character other than 1 counts as zero, and the magic has room for 32 digits.
	for( const TCHAR Digit : Digits )
	{
		out_magic = out_magic << 1 | ( Digit == TEXT( '1' ) ? 1u : 0u );
	}
}

FString DedicatedServerUtilities::AccountIdToString( const UE::Online::FAccountId& accountId )
{
	if( !accountId.IsValid() )
	{
		return InvalidAccountIdText;
	}
	TArray<uint8> Bytes = UE::Online::FOnlineIdRegistryRegistry::Get().ToReplicationData( accountId );
	// The service type goes in front as one byte, so type 1 with the data AB CD becomes "01ABCD".
	Bytes.Insert( uint8( accountId.GetOnlineServicesType() ), 0 );
	return BytesToHex( Bytes.GetData(), Bytes.Num() );
}

bool DedicatedServerUtilities::StringToAccountId( const FString& text, UE::Online::FAccountId& out_accountId )
{
	if( text == InvalidAccountIdText )
	{
		// True here means that the text was understood, so the caller still has to check the id
		// for validity.
		out_accountId = UE::Online::FAccountId();
		return true;
	}
	TArray<uint8> Bytes = KRParseHexBytes( text );
	if( Bytes.IsEmpty() )
	{
		return false;
	}
	const UE::Online::EOnlineServices Service = UE::Online::EOnlineServices( Bytes[ 0 ] );
	Bytes.RemoveAt( 0 );
	out_accountId = UE::Online::FOnlineIdRegistryRegistry::Get().ToAccountId( Service, Bytes );
	return out_accountId.IsValid();
}
