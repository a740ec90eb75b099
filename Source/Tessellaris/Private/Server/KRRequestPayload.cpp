/*
 * Holds the body of a request or a part of one as bytes, with the content type and its attributes,
 * and writes the matching header values. Text is stored as UTF-8 under that charset, and reading
 * it back decodes the bytes by the charset that the payload names.
 */
#include "Server/KRRequestPayload.h"

#include "Containers/StringConv.h"
#include "Server/HTTPUtilities.h"

/** Puts a text between quotes, escaped so that it can end neither the quotes nor the header's line. */
static FString QuoteForHeader( const FString& text ) { return TEXT( "\"" ) + text.ReplaceCharWithEscapedChar() + TEXT( "\"" ); }

FKRRequestPayload::FKRRequestPayload( const FString& contentType, TArray<uint8>&& payload, const TMap<FString, FString>& attributes )
	: ContentType( contentType )
	, ContentAttributes( attributes )
	, Payload( MoveTemp( payload ) )
{}

FKRRequestPayload::FKRRequestPayload( const FString& contentType, const FString& text )
	: ContentType( contentType )
{
	// The length is passed so that a zero character inside the text does not end it; the stored
	// bytes get no terminator.
	const FTCHARToUTF8 Utf8( *text, text.Len() );
	Payload.Append( reinterpret_cast<const uint8*>( Utf8.Get() ), Utf8.Length() );
	SetContentCharset( TEXT( "utf-8" ) );
}

FString FKRRequestPayload::GetContentDisposition() const
{
	return AttachmentFilename.IsEmpty() ? FString( TEXT( "inline" ) ) : TEXT( "attachment; filename=" ) + QuoteForHeader( AttachmentFilename );
}

FString FKRRequestPayload::GetContentTypeWithAttributes() const
{
	FString Header = ContentType;
	// Gives, for example, "text/plain; charset=utf-8"; an attribute without a value is written as
	// its name alone.
	for( const auto& Attribute : ContentAttributes )
	{
		Header += TEXT( "; " );
		Header += Attribute.Value.IsEmpty() ? Attribute.Key : FString::Printf( TEXT( "%s=%s" ), *Attribute.Key, *Attribute.Value );
	}
	return Header;
}

FString FKRRequestPayload::GetPayloadAsString() const
{
	FString Text;
	// A charset that cannot be decoded gives an empty text.
	HTTPUtilities::DecodeTextPayload( Payload, GetContentCharset(), Text );
	return Text;
}

FString FKRRequestBodyPart::GetContentDisposition() const
{
	const FString Header = TEXT( "form-data; name=" ) + QuoteForHeader( FormFieldName );
	// Peers expect no semicolon before the file name.
	return AttachmentFilename.IsEmpty() ? Header : Header + TEXT( " filename=" ) + QuoteForHeader( AttachmentFilename );
}
