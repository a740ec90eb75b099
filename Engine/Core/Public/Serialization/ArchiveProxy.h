/*
 * Passes archive calls on to one wrapped archive, so that a subclass overrides only the operations
 * it wants to change. The position and size that callers see are those of the wrapped archive.
 * Seeking, flushing or closing through the proxy therefore acts on the wrapped archive itself, and
 * code that uses both at once sees the same position.
 */
#pragma once

#include "Serialization/Archive.h"

/**
 * Wraps another archive to change a part of its behaviour. It starts with the state of
 * that archive, and both share their errors and the version of the engine's formats.
 */
class CORE_API FArchiveProxy : public FArchive
{
public:
	explicit FArchiveProxy(FArchive& InInnerArchive);
	~FArchiveProxy() override;
	FArchiveProxy(const FArchiveProxy&) = delete;
	FArchiveProxy& operator=(const FArchiveProxy&) = delete;

	using FArchive::operator<<;
	FArchive& operator<<(FName& Value) override { return InnerArchive << Value; }
	FArchive& operator<<(FText& Value) override { return InnerArchive << Value; }
	FArchive& operator<<(UObject*& Value) override { return InnerArchive << Value; }
	FArchive& operator<<(FField*& Value) override { return InnerArchive << Value; }
	FArchive& operator<<(FLazyObjectPtr& Value) override { return InnerArchive << Value; }
	FArchive& operator<<(FObjectPtr& Value) override { return InnerArchive << Value; }
	FArchive& operator<<(FSoftObjectPtr& Value) override { return InnerArchive << Value; }
	FArchive& operator<<(FSoftObjectPath& Value) override { return InnerArchive << Value; }
	FArchive& operator<<(FWeakObjectPtr& Value) override { return InnerArchive << Value; }

	/* Nested proxies hand this request inwards one by one, until an archive that is not such a
	   proxy answers with its own state. */
	FArchiveState& GetInnermostState() override { return InnerArchive.GetInnermostState(); }
	void Serialize(void* V, int64 Length) override { InnerArchive.Serialize(V, Length); }
	/* The bit and integer calls are forwarded as they are, not broken into bytes, so that the
	   inner archive decides how tightly they are packed. */
	void SerializeBits(void* Bits, int64 LengthBits) override { InnerArchive.SerializeBits(Bits, LengthBits); }
	void SerializeInt(uint32& Value, uint32 Max) override { InnerArchive.SerializeInt(Value, Max); }
	void SerializeIntPacked(uint32& Value) override { InnerArchive.SerializeIntPacked(Value); }
	void SerializeIntPacked64(uint64& Value) override { InnerArchive.SerializeIntPacked64(Value); }
	void Seek(int64 Position) override { InnerArchive.Seek(Position); }
	int64 Tell() override { return InnerArchive.Tell(); }
	int64 TotalSize() override { return InnerArchive.TotalSize(); }
	bool AtEnd() override { return InnerArchive.AtEnd(); }
	void Flush() override { InnerArchive.Flush(); }
	bool Close() override { return InnerArchive.Close(); }
	FString GetArchiveName() const override;
	bool ShouldSkipProperty(const FProperty* InProperty) const override { return InnerArchive.ShouldSkipProperty(InProperty); }
	void SetSerializedProperty(FProperty* InProperty) override;

protected:
	/* Not owned: the wrapped archive must outlive the proxy. */
	FArchive& InnerArchive;
};
