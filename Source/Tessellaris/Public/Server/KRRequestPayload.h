#pragma once

#include "CoreMinimal.h"

/** The body of a request or a response of the management interface. Attribute names are compared without regard to case. */
class TESSELLARIS_API FKRRequestPayload : public TSharedFromThis<FKRRequestPayload>
{
public:
	FKRRequestPayload( const FString& contentType, TArray<uint8>&& payload, const TMap<FString, FString>& attributes = {} );
	/** Creates a payload that holds the text as UTF-8. */
	FKRRequestPayload( const FString& contentType, const FString& text );
	virtual ~FKRRequestPayload() = default;

	/** Returns the value of the Content-Disposition header. */
	virtual FString GetContentDisposition() const;
	/** Returns the value of the Content-Type header. */
	FString GetContentTypeWithAttributes() const;

	const TArray<uint8>& GetPayload() const { return Payload; }
	/** Decodes the body in its character set. Returns an empty string if that fails. */
	FString GetPayloadAsString() const;

	void SetContentCharset( const FString& charset ) { SetContentAttribute( TEXT( "charset" ), charset ); }
	FString GetContentCharset() const { return GetContentAttribute( TEXT( "charset" ) ); }
	void SetContentAttribute( const FString& name, const FString& value ) { ContentAttributes.Add( name, value ); }
	/** Returns an empty string for an attribute that is absent. */
	FString GetContentAttribute( const FString& name ) const { return ContentAttributes.FindRef( name ); }
	void SetAttachmentFilename( const FString& name ) { AttachmentFilename = name; }

protected:
	/** The media type, without attributes. */
	FString ContentType;
	TMap<FString, FString> ContentAttributes;
	TArray<uint8> Payload;
	/** Empty if the payload is not an attachment. */
	FString AttachmentFilename;
};

/** One part of a multipart body. Header names are compared without regard to case. */
class TESSELLARIS_API FKRRequestBodyPart : public FKRRequestPayload
{
public:
	using FKRRequestPayload::FKRRequestPayload;

	FString GetContentDisposition() const override;

	void SetFormFieldName( const FString& name ) { FormFieldName = name; }
	/** Appends a value to a header, and keeps its earlier values. */
	void SetBodyHeader( const FString& name, const FString& value ) { BodyHeaders.FindOrAdd( name ).Add( value ); }
	TArray<FString> GetBodyPartHeader( const FString& name ) const { return BodyHeaders.FindRef( name ); }
	/** Adds headers. A header that is already present loses its values. */
	void AppendBodyHeaders( const TMap<FString, TArray<FString>>& headers ) { BodyHeaders.Append( headers ); }

private:
	FString FormFieldName;
	TMap<FString, TArray<FString>> BodyHeaders;
};
