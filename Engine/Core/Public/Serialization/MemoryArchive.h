#pragma once

#include "Containers/UnrealString.h"
#include "Serialization/Archive.h"
#include "UObject/NameTypes.h"

/** An archive over bytes in memory. Names are stored as text. */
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

	int64 Offset = 0;
};
