#pragma once

#include "CoreMinimal.h"

class FArchive;
struct bio_st;
struct evp_pkey_st;
struct ssl_ctx_st;
struct ssl_st;
struct x509_st;

/** The kinds of OpenSSL object that a wrapper can hold. */
enum class EOSSLDataType : uint8
{
	None,
	Context,
	Connection,
	Certificate,
	Key,
	Buffer,
};

namespace OSSLDataWrapperInternals
{
	/** Each of these changes OpenSSL's own reference count of an object by one. A null object or an unknown type is ignored. */
	TESSELLARIS_API void RefUpDataInstance( EOSSLDataType type, void* object );
	TESSELLARIS_API void RefDownDataInstance( EOSSLDataType type, void* object );

	/** Gives the OpenSSL structure of a type. */
	template<EOSSLDataType Type> struct TObjectOf;
	template<> struct TObjectOf<EOSSLDataType::Context>
	{
		using Type = ssl_ctx_st;
	};
	template<> struct TObjectOf<EOSSLDataType::Connection>
	{
		using Type = ssl_st;
	};
	template<> struct TObjectOf<EOSSLDataType::Certificate>
	{
		using Type = x509_st;
	};
	template<> struct TObjectOf<EOSSLDataType::Key>
	{
		using Type = evp_pkey_st;
	};
	template<> struct TObjectOf<EOSSLDataType::Buffer>
	{
		using Type = bio_st;
	};
}

/** Holds one reference on an OpenSSL object, or nothing. It takes a reference of its own: whoever created the object still releases theirs. */
template<EOSSLDataType Type> class TOSSLDataWrapper
{
public:
	using ObjectType = typename OSSLDataWrapperInternals::TObjectOf<Type>::Type;

	TOSSLDataWrapper( ObjectType* object = nullptr )
		: mObject( object )
	{
		OSSLDataWrapperInternals::RefUpDataInstance( Type, mObject );
	}
	TOSSLDataWrapper( const TOSSLDataWrapper& other )
		: TOSSLDataWrapper( other.mObject )
	{}
	~TOSSLDataWrapper() { OSSLDataWrapperInternals::RefDownDataInstance( Type, mObject ); }

	TOSSLDataWrapper& operator=( TOSSLDataWrapper other )
	{
		Swap( mObject, other.mObject );
		return *this;
	}

	ObjectType* Get() const { return mObject; }
	bool IsValid() const { return mObject != nullptr; }

private:
	ObjectType* mObject;
};

/**
 * Each of these writes or reads a length and that many bytes of DER.
 *
 * Data that does not decode leaves the wrapper empty. A length that does not fit the archive also sets the archive's error.
 */
namespace OSSLDataWrapperSerializers
{
	TESSELLARIS_API void SerializePublicKey( FArchive& ar, TOSSLDataWrapper<EOSSLDataType::Key>& key );
	TESSELLARIS_API void SerializePrivateKey( FArchive& ar, TOSSLDataWrapper<EOSSLDataType::Key>& key );
	TESSELLARIS_API void SerializeX509( FArchive& ar, TOSSLDataWrapper<EOSSLDataType::Certificate>& certificate );
}

namespace OSSLUtilities
{
	/** Returns "SHA256:" and the base64 digest of the public key's PEM text. The key must be valid. */
	TESSELLARIS_API FString FingerprintPublicKey( evp_pkey_st* key );
}
