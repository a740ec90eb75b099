#pragma once

#include "Containers/UnrealString.h"
#include "Serialization/Archive.h"

#include <cstring>
#include "UObject/NameTypes.h"

/** An archive whose bytes lie in memory. It stores names as text. */
class CORE_API FMemoryArchive : public FArchive
{
public:
	using FArchive::operator<<;
	FArchive& operator<<(FName& Name) override;

	FString GetArchiveName() const override { return TEXT("FMemoryArchive"); }
	void Seek(int64 Position) override { Offset = Position; }
	int64 Tell() override { return Offset; }

protected:
	FMemoryArchive() = default;

	/** Copies bytes. Most values are single numbers, which it copies without a function call. */
	static void CopyBytes(void* Destination, const void* Source, int64 Num)
	{
		switch (Num)
		{
		case 1: std::memcpy(Destination, Source, 1); break;
		case 4: std::memcpy(Destination, Source, 4); break;
		case 8: std::memcpy(Destination, Source, 8); break;
		default: std::memcpy(Destination, Source, SIZE_T(Num)); break;
		}
	}

	int64 Offset = 0;
};
