#pragma once

#include "Containers/UnrealString.h"

class FArchive;

namespace UE::Core::Private
{
	/** One running digest of the cryptography library. */
	class CORE_API FDigest
	{
	public:
		explicit FDigest(const char* Algorithm);
		~FDigest();
		FDigest(const FDigest&) = delete;
		FDigest& operator=(const FDigest&) = delete;

		void Update(const void* Data, uint64 Size);
		/** Writes the digest and starts anew. */
		void Final(uint8* OutDigest);

	private:
		void* Context;
		const void* Method;
	};
}

/** Names content, and never protects it: MD5 can be forged. */
class CORE_API FMD5
{
public:
	FMD5()
		: Digest("MD5")
	{}

	void Update(const uint8* Input, uint64 Size) { Digest.Update(Input, Size); }
	/** 16 bytes. */
	void Final(uint8* OutDigest) { Digest.Final(OutDigest); }

	/** 32 lower-case digits. The text is taken as one-byte characters. */
	static FString HashAnsiString(const TCHAR* Text);
	static FString HashBytes(const uint8* Input, uint64 Size);

private:
	UE::Core::Private::FDigest Digest;
};

/** The MD5 of something, if it could be read. */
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

	/** 40 upper-case digits. */
	FString ToString() const;
	void FromString(const FString& Source);

	friend bool operator==(const FSHAHash& A, const FSHAHash& B) = default;
	friend CORE_API FArchive& operator<<(FArchive& Ar, FSHAHash& Hash);
	friend CORE_API uint32 GetTypeHash(const FSHAHash& Hash);
};
