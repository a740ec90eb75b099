/*
 * Reference counting, storage and fingerprints for the OpenSSL objects held in a TOSSLDataWrapper.
 * The type value chooses the matching OpenSSL call, so one wrapper template serves contexts,
 * connections, certificates, keys and buffers. Keys and certificates pass through SerializeDER,
 * which writes or reads an int32 length followed by that many DER bytes. A length of 0 stands for
 * an empty wrapper.
 */
#include "Server/KRTLSTypes.h"

#include "Misc/Base64.h"
#include "Save/KRArchiveCount.h"
#include "Serialization/Archive.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>

void OSSLDataWrapperInternals::RefUpDataInstance( EOSSLDataType type, void* object )
{
	// A null object is treated as None and ends in the default case, so callers need no null
	// check.
	switch( object ? type : EOSSLDataType::None )
	{
	case EOSSLDataType::Context: SSL_CTX_up_ref( static_cast<SSL_CTX*>( object ) ); break;
	case EOSSLDataType::Connection: SSL_up_ref( static_cast<SSL*>( object ) ); break;
	case EOSSLDataType::Certificate: X509_up_ref( static_cast<X509*>( object ) ); break;
	case EOSSLDataType::Key: EVP_PKEY_up_ref( static_cast<EVP_PKEY*>( object ) ); break;
	case EOSSLDataType::Buffer: BIO_up_ref( static_cast<BIO*>( object ) ); break;
	default: break;
	}
}

void OSSLDataWrapperInternals::RefDownDataInstance( EOSSLDataType type, void* object )
{
	switch( object ? type : EOSSLDataType::None )
	{
	case EOSSLDataType::Context: SSL_CTX_free( static_cast<SSL_CTX*>( object ) ); break;
	case EOSSLDataType::Connection: SSL_free( static_cast<SSL*>( object ) ); break;
	case EOSSLDataType::Certificate: X509_free( static_cast<X509*>( object ) ); break;
	case EOSSLDataType::Key: EVP_PKEY_free( static_cast<EVP_PKEY*>( object ) ); break;
	case EOSSLDataType::Buffer: BIO_free( static_cast<BIO*>( object ) ); break;
	default: break;
	}
}

/** Writes an object in its DER form. An object that cannot be encoded, such as a public key written as a private one, sets the archive's error. */
template<EOSSLDataType Type, class EncodeType> static void WriteDER( FArchive& ar, const TOSSLDataWrapper<Type>& wrapper, EncodeType encode )
{
	uint8* Bytes = nullptr;
	// Because Bytes is null, the encoder allocates the buffer itself, which is why it is released
	// through OpenSSL below.
	int32 Length = wrapper.IsValid() ? encode( wrapper.Get(), &Bytes ) : 0;
	if( Length < 0 )
	{
		ERR_clear_error();
		ar.SetError();
		return;
	}
	ar << Length;
	ar.Serialize( Bytes, Length );
	OPENSSL_clear_free( Bytes, Length );
}

template<EOSSLDataType Type, class DecodeType> static void ReadDER( FArchive& ar, TOSSLDataWrapper<Type>& wrapper, DecodeType decode )
{
	// Emptied first, so that the early return below leaves no earlier object in the wrapper.
	wrapper = nullptr;
	int32 Length = 0;
	ar << Length;
	if( !CheckArchiveCount( ar, Length ) || Length == 0 )
	{
		return;
	}
	TArray<uint8> Bytes;
	Bytes.SetNumZeroed( Length );
	ar.Serialize( Bytes.GetData(), Length );

	// The decoder moves this pointer past what it has read; Bytes still marks the start for the
	// cleanse.
	const uint8* Cursor = Bytes.GetData();
	wrapper = ar.IsError() ? nullptr : decode( nullptr, &Cursor, Length );
	// The decoder has returned a reference of its own, and may have left errors that a later TLS call would take for its own.
	OSSLDataWrapperInternals::RefDownDataInstance( Type, wrapper.Get() );
	ERR_clear_error();
	// The bytes may be those of a private key, so they are wiped before the array gives its memory
	// back.
	OPENSSL_cleanse( Bytes.GetData(), Length );
}

template<EOSSLDataType Type, class EncodeType, class DecodeType>
static void SerializeDER( FArchive& ar, TOSSLDataWrapper<Type>& wrapper, EncodeType encode, DecodeType decode )
{
	if( ar.IsSaving() )
	{
		WriteDER( ar, wrapper, encode );
	}
	else if( ar.IsLoading() )
	{
		ReadDER( ar, wrapper, decode );
	}
}

void OSSLDataWrapperSerializers::SerializePublicKey( FArchive& ar, TOSSLDataWrapper<EOSSLDataType::Key>& key )
{
	SerializeDER( ar, key, &i2d_PUBKEY, &d2i_PUBKEY );
}

void OSSLDataWrapperSerializers::SerializePrivateKey( FArchive& ar, TOSSLDataWrapper<EOSSLDataType::Key>& key )
{
	// d2i_AutoPrivateKey finds the kind of key from the data. d2i_PrivateKey needs it as an extra
	// argument and would not fit the call in ReadDER.
	SerializeDER( ar, key, &i2d_PrivateKey, &d2i_AutoPrivateKey );
}

void OSSLDataWrapperSerializers::SerializeX509( FArchive& ar, TOSSLDataWrapper<EOSSLDataType::Certificate>& certificate )
{
	SerializeDER( ar, certificate, &i2d_X509, &d2i_X509 );
}

// The hash covers the PEM text with its header and line breaks, so it differs from a hash of the
// DER bytes. SHA-256 gives 32 bytes, which become 44 Base64 characters after the name and the
// colon.
FString OSSLUtilities::FingerprintPublicKey( EVP_PKEY* key )
{
	BIO* const Buffer = BIO_new( BIO_s_mem() );
	verify( Buffer && PEM_write_bio_PUBKEY( Buffer, key ) == 1 );
	char* Text = nullptr;
	const long TextLength = BIO_get_mem_data( Buffer, &Text );

	uint8 Digest[ EVP_MAX_MD_SIZE ];
	uint32 DigestLength = 0;
	verify( EVP_Digest( Text, TextLength, Digest, &DigestLength, EVP_sha256(), nullptr ) == 1 );
	// Text points into the buffer's own memory, so the buffer must outlive the digest.
	BIO_free( Buffer );
	return FString::Printf( TEXT( "%s:%s" ), *FString( OBJ_nid2sn( NID_sha256 ) ), *FBase64::Encode( Digest, DigestLength ) );
}
