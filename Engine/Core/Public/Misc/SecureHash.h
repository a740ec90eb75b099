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
	const uint8* GetBytes() const { return Bytes; }
	int32 GetSize() const { return 16; }

	static FMD5Hash HashFile(const TCHAR* Filename, TArray<uint8>* Buffer = nullptr);
	static FMD5Hash HashFileFromArchive(FArchive* Ar, TArray<uint8>* Buffer = nullptr);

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

class CORE_API FSHA1
{
public:
	enum
	{
		DigestSize = 20
	};

	FSHA1()
		: Digest("SHA1")
	{}

	void Reset()
	{
		uint8 Unused[DigestSize];
		Digest.Final(Unused);
	}
	void Update(const uint8* Input, uint64 Size) { Digest.Update(Input, Size); }
	void UpdateWithString(const TCHAR* Text, uint32 Length) { Digest.Update(Text, Length * sizeof(TCHAR)); }
	void Final() { Digest.Final(Result.Hash); }
	/** After Final: 20 bytes. */
	void GetHash(uint8* OutHash) const { __builtin_memcpy(OutHash, Result.Hash, DigestSize); }
	FSHAHash Finalize()
	{
		Final();
		return Result;
	}

	static void HashBuffer(const void* Data, uint64 Size, uint8* OutHash);
	static FSHAHash HashBuffer(const void* Data, uint64 Size);
	static void HMACBuffer(const void* Key, uint32 KeySize, const void* Data, uint64 DataSize, uint8* OutHash);

private:
	UE::Core::Private::FDigest Digest;
	FSHAHash Result;
};
