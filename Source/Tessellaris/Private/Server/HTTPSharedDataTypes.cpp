/*
 * Writes and reads the two kinds of server token as text, and builds the server's plain and error
 * responses. A token is the Base64 form of a small JSON payload, then a dot, then the fingerprint.
 * Both kinds share the payload builder, the writer and the reader; the entry token adds its issue
 * date. The fingerprint is only carried here, neither computed nor compared. Reading reports
 * failure by a false result with a reason, and then the token's fields may be partly overwritten.
 */
#include "Server/HTTPSharedDataTypes.h"

#include "Misc/Base64.h"
#include "Online/KRUnixTime.h"
#include "Serialization/JsonSerializer.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( HTTPSharedDataTypes )

static constexpr const TCHAR* TokenPrivilegeField = TEXT( "pl" );
static constexpr const TCHAR* TokenIssueDateField = TEXT( "idt" );

static TSharedRef<FJsonObject> MakeTokenPayload( EPrivilegeLevel level )
{
	const TSharedRef<FJsonObject> Payload = MakeShared<FJsonObject>();
	// The level travels as the name of its enum entry, so a renamed entry makes tokens written
	// before read as NotAuthenticated.
	Payload->SetStringField( TokenPrivilegeField, StaticEnum<EPrivilegeLevel>()->GetNameStringByValue( int64( level ) ) );
	return Payload;
}

static FString WriteToken( const TSharedRef<FJsonObject>& payload, const FString& fingerprint )
{
	FString Json;
	FJsonSerializer::Serialize( payload, TJsonWriterFactory<>::Create( &Json ) );
	return FString::Printf( TEXT( "%s.%s" ), *FBase64::Encode( Json ), *fingerprint );
}

/** Compares texts and not names, so that a stranger's token adds nothing to the name table. */
static EPrivilegeLevel FindPrivilegeLevel( const FString& name )
{
	// APIToken has to stay the highest level, because a greater value is outside this search and
	// would read as NotAuthenticated.
	for( int64 Value = 0; Value <= int64( EPrivilegeLevel::APIToken ); ++Value )
	{
		if( StaticEnum<EPrivilegeLevel>()->GetNameStringByValue( Value ) == name )
		{
			return EPrivilegeLevel( Value );
		}
	}
	return EPrivilegeLevel::NotAuthenticated;
}

/** Reads what both kinds of token have. Returns the payload, or null and the reason. */
static TSharedPtr<FJsonObject> ReadToken( const FString& text, EPrivilegeLevel& out_level, FString& out_fingerprint, FString& out_error )
{
	FString Encoded, Fingerprint;
	// The first dot separates the parts, as Base64 has none: "abc.d.e" gives "abc" and the
	// fingerprint "d.e".
	if( !text.Split( TEXT( "." ), &Encoded, &Fingerprint ) )
	{
		out_error = TEXT( "Invalid Authentication token format" );
		return nullptr;
	}
	TArray<uint8> Bytes;
	if( !FBase64::Decode( Encoded, Bytes ) )
	{
		out_error = TEXT( "Failed to decode the token payload" );
		return nullptr;
	}
	FString Json;
	for( const uint8 Byte : Bytes )
	{
		Json.AppendChar( TCHAR( Byte ) );
	}
	TSharedPtr<FJsonObject> Payload;
	if( !FJsonSerializer::Deserialize( TJsonReaderFactory<>::Create( Json ), Payload ) )
	{
		out_error = TEXT( "Failed to parse the token payload" );
		return nullptr;
	}
	out_fingerprint = Fingerprint;

	FString LevelName;
	if( !Payload->TryGetStringField( TokenPrivilegeField, LevelName ) )
	{
		out_error = TEXT( "Invalid privilege level payload" );
		return nullptr;
	}
	// An unknown name is no error: the token is read, with the level NotAuthenticated.
	out_level = FindPrivilegeLevel( LevelName );
	return Payload;
}

/** Reads signed Unix seconds, and ignores their fraction. Returns no value for other text, or for a date outside the calendar. */
static TOptional<FDateTime> ParseIssueDate( const FString& text )
{
	// Far beyond the calendar, and small enough to take another digit without overflow.
	constexpr int64 SecondsLimit = 1'000'000'000'000'000;

	const bool IsNegative = text.StartsWith( TEXT( "-" ) );
	int64 Seconds = 0;
	bool IsInFraction = false;
	for( const TCHAR Character : text.RightChop( IsNegative || text.StartsWith( TEXT( "+" ) ) ? 1 : 0 ) )
	{
		// Only the first dot starts the fraction; a second one falls to the digit test and rejects
		// the text. So "-12.75" gives -12 and "1.2.3" gives no value.
		if( Character == TEXT( '.' ) && !IsInFraction )
		{
			IsInFraction = true;
		}
		else if( Character < TEXT( '0' ) || Character > TEXT( '9' ) )
		{
			return {};
		}
		else if( !IsInFraction )
		{
			Seconds = FMath::Min<int64>( Seconds * 10 + ( Character - TEXT( '0' ) ), SecondsLimit );
		}
	}
	return KRDateFromUnixSeconds( IsNegative ? -Seconds : Seconds );
}

FString FServerAuthenticationToken::ToString() const { return WriteToken( MakeTokenPayload( PrivilegeLevel ), Fingerprint ); }

bool FServerAuthenticationToken::FromString( const FString& text, FString& out_error )
{
	return ReadToken( text, PrivilegeLevel, Fingerprint, out_error ).IsValid();
}

FString FServerEntryToken::ToString() const
{
	const TSharedRef<FJsonObject> Payload = MakeTokenPayload( PrivilegeLevel );
	// Whole seconds go out as text, so a fraction of a second in the date is lost.
	Payload->SetStringField( TokenIssueDateField, FString::Printf( TEXT( "%lld" ), IssueDate.ToUnixTimestamp() ) );
	return WriteToken( Payload, Fingerprint );
}

bool FServerEntryToken::FromString( const FString& text, FString& out_error )
{
	const TSharedPtr<FJsonObject> Payload = ReadToken( text, PrivilegeLevel, Fingerprint, out_error );
	if( !Payload )
	{
		return false;
	}
	FString DateText;
	// A missing field and an unreadable date end in the same error, and IssueDate stays as it was.
	const TOptional<FDateTime> Date = Payload->TryGetStringField( TokenIssueDateField, DateText ) ? ParseIssueDate( DateText ) : TOptional<FDateTime>();
	if( !Date.IsSet() )
	{
		out_error = TEXT( "Invalid issue date time payload" );
		return false;
	}
	IssueDate = Date.GetValue();
	return true;
}

FKRServerErrorResponse FKRServerErrorResponse::Ok( TOptional<EHttpServerResponseCodes> code )
{
	return FKRServerErrorResponse( int32( code.Get( EHttpServerResponseCodes::Ok ) ) );
}

FKRServerErrorResponse FKRServerErrorResponse::Error( const FString& errorCode, const FString& errorMessage, TOptional<EHttpServerResponseCodes> code )
{
	// Starts from the Ok status, so without a code only ErrorCode and ErrorMessage tell the
	// failure.
	FKRServerErrorResponse Response = Ok( code );
	Response.ErrorCode = errorCode;
	Response.ErrorMessage = errorMessage;
	return Response;
}

FKRServerErrorResponse FKRServerErrorResponse::ClientError( const FString& errorCode, const FString& errorMessage, EHttpResponseCodes::Type code )
{
	// Both enums use the HTTP status number as value, so a cast keeps the meaning.
	return Error( errorCode, errorMessage, EHttpServerResponseCodes( code ) );
}
