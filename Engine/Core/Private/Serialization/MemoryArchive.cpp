#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/NameAsStringProxyArchive.h"

namespace
{
	FArchive& SerializeNameAsText(FArchive& Ar, FName& Name)
	{
		FString Text = Ar.IsLoading() ? FString() : Name.ToString();
		Ar << Text;
		if (Ar.IsLoading())
		{
			Name = Ar.IsError() ? FName() : FName(*Text);
		}
		return Ar;
	}
}

FArchive& FMemoryArchive::operator<<(FName& Name)
{
	return SerializeNameAsText(*this, Name);
}

FArchive& FNameAsStringProxyArchive::operator<<(FName& Name)
{
	return SerializeNameAsText(*this, Name);
}

FMemoryReaderView::FMemoryReaderView(const void* InData, int64 InSize, bool bIsPersistent)
	: Data(static_cast<const uint8*>(InData))
	, Size(InSize > 0 ? InSize : 0)
{
	SetIsLoading(true);
	SetIsPersistent(bIsPersistent);
}

void FMemoryReaderView::Seek(int64 Position)
{
	if (Position < 0 || Position > TotalSize())
	{
		SetError();
		return;
	}
	Offset = Position;
}

void FMemoryReaderView::Serialize(void* V, int64 Length)
{
	if (Length <= 0)
	{
		return;
	}
	if (IsError() || Length > FMemoryReaderView::TotalSize() - Offset)
	{
		SetError();
		std::memset(V, 0, SIZE_T(Length));	// callers may use what they read before they ask for errors
		return;
	}
	CopyBytes(V, Data + Offset, Length);
	Offset += Length;
}
