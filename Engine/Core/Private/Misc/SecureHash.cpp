/*
 * Computes digests with OpenSSL, and converts MD5 and SHA hashes to and from text, archives and
 * keys for hash tables. A digest is fed piece by piece through Update and read with Final.
 * FMD5Hash stores whether it holds a value, while FSHAHash falls back to its default value if a
 * text cannot be read.
 */
#include "Misc/SecureHash.h"

#include "Containers/StringConv.h"
#include "HAL/FileManager.h"
#include "Serialization/Archive.h"
#include "Templates/UniquePtr.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <cstring>

namespace UE::Core::Private
{
	FDigest::FDigest(const char* Algorithm)
		: Context(EVP_MD_CTX_new())
		, Method(EVP_get_digestbyname(Algorithm))
	{
		EVP_DigestInit_ex(static_cast<EVP_MD_CTX*>(Context), static_cast<const EVP_MD*>(Method), nullptr);
	}

	FDigest::~FDigest() { EVP_MD_CTX_free(static_cast<EVP_MD_CTX*>(Context)); }

	void FDigest::Update(const void* Data, uint64 Size) { EVP_DigestUpdate(static_cast<EVP_MD_CTX*>(Context), Data, Size); }

	void FDigest::Final(uint8* OutDigest)
	{
		EVP_DigestFinal_ex(static_cast<EVP_MD_CTX*>(Context), OutDigest, nullptr);
		// Starts over with the same algorithm, because OpenSSL accepts no more data after the
		// final call.
		EVP_DigestInit_ex(static_cast<EVP_MD_CTX*>(Context), static_cast<const EVP_MD*>(Method), nullptr);
	}
}

FString FMD5::HashAnsiString(const TCHAR* Text)
{
	const FTCHARToANSI Ansi(Text);
	return HashBytes(reinterpret_cast<const uint8*>(Ansi.Get()), Ansi.Length());
}

FString FMD5::HashBytes(const uint8* Input, uint64 Size)
{
	uint8 Digest[16];
	FMD5 Md5;
	Md5.Update(Input, Size);
	Md5.Final(Digest);
	return BytesToHexLower(Digest, 16);
}

void FMD5Hash::Set(FMD5& Md5)
{
	Md5.Final(Bytes);
	bIsValid = true;
}

FArchive& operator<<(FArchive& Ar, FMD5Hash& Hash)
{
	Ar << Hash.bIsValid;
	// The flag goes first, so that loading knows whether the bytes follow; an invalid hash stores
	// none.
	if (Hash.bIsValid)
	{
		Ar.Serialize(Hash.Bytes, sizeof(Hash.Bytes));
	}
	return Ar;
}

uint32 GetTypeHash(const FMD5Hash& Hash)
{
	uint32 Result;
	// Four bytes of a digest are already well spread. They are copied because the array need not
	// be aligned for a uint32.
	std::memcpy(&Result, Hash.Bytes, sizeof(Result));
	return Result;
}

FString LexToString(const FMD5Hash& Hash) { return Hash.bIsValid ? BytesToHexLower(Hash.Bytes, 16) : FString(); }

void LexFromString(FMD5Hash& Out, const TCHAR* Text)
{
	// Out is reset first, so a text that is not 32 hexadecimal digits leaves an invalid hash.
	Out = FMD5Hash();
	Out.bIsValid = FCString::Strlen(Text) == 32 && FString::ToHexBlob(Text, Out.Bytes, 16);
}

FString FSHAHash::ToString() const { return BytesToHex(Hash, sizeof(Hash)); }

void FSHAHash::FromString(const FString& Source)
{
	if (Source.Len() != 40 || !FString::ToHexBlob(Source, Hash, sizeof(Hash)))
	{
		*this = FSHAHash();
	}
}

FArchive& operator<<(FArchive& Ar, FSHAHash& Hash)
{
	Ar.Serialize(Hash.Hash, sizeof(Hash.Hash));
	return Ar;
}

uint32 GetTypeHash(const FSHAHash& Hash)
{
	uint32 Result;
	std::memcpy(&Result, Hash.Hash, sizeof(Result));
	return Result;
}
