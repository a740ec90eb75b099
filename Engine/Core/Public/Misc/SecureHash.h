#pragma once

#include "Containers/UnrealString.h"

class FArchive;

namespace UE::Core::Private
{
	/** Computes a digest with the cryptography library. */
	class CORE_API FDigest
	{
	public:
		explicit FDigest(const char* Algorithm);
		~FDigest();
		FDigest(const FDigest&) = delete;
		FDigest& operator=(const FDigest&) = delete;

		void Update(const void* Data, uint64 Size);
		/** Writes the digest, and starts a new one. */
		void Final(uint8* OutDigest);

	private:
		void* Context;
		const void* Method;
	};
}

/** Computes MD5 digests. They identify content but do not protect it, because MD5 can be forged. */
class CORE_API FMD5
{
public:
	FMD5()
		: Digest("MD5")
	{}

	void Update(const uint8* Input, uint64 Size) { Digest.Update(Input, Size); }
	/** Writes the 16 bytes of the digest. */
	void Final(uint8* OutDigest) { Digest.Final(OutDigest); }

	/** Returns 32 lower-case digits. Takes each character of the text as one byte. */
	static FString HashAnsiString(const TCHAR* Text);
	static FString HashBytes(const uint8* Input, uint64 Size);

private:
	UE::Core::Private::FDigest Digest;
};

/** An MD5 digest. It is invalid if the data could not be read. */
struct CORE_API FMD5Hash
{
	FMD5Hash() = default;

	bool IsValid() const { return bIsValid; }
	void Set(FMD5& Md5);
	int32 GetSize() const { return 16; }

	friend bool operator==(const FMD5Hash& A, const FMD5Hash& B) = default;
	friend CORE_API FArchive& operator<<(FArchive& Ar, FMD5Hash& Hash);
	friend CORE_API uint32 GetTypeHash(const FMD5Hash& Hash);
	friend CORE_API FString LexToString(const FMD5Hash& Hash);
	friend CORE_API void LexFromString(FMD5Hash& Out, const TCHAR* Text);

private:
	bool bIsValid = false;
	uint8 Bytes[16] = {};
};

class CORE_API FSHAHash
{
public:
	uint8 Hash[20] = {};

	/** Returns 40 upper-case digits. */
	FString ToString() const;
	void FromString(const FString& Source);

	friend bool operator==(const FSHAHash& A, const FSHAHash& B) = default;
	friend CORE_API FArchive& operator<<(FArchive& Ar, FSHAHash& Hash);
	friend CORE_API uint32 GetTypeHash(const FSHAHash& Hash);
};
