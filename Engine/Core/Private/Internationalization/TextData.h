#pragma once

#include "Containers/Array.h"
#include "Internationalization/Text.h"
#include "Templates/Function.h"

#include <atomic>

/** The origin of a text. The numbers are stored in archives. */
enum class ETextKind : int8
{
	None = -1,
	Localized = 0,
	NamedFormat = 1,
	OrderedFormat = 2,
	Number = 4,
	Percent = 5,
	Transform = 10,
	StringTableEntry = 11,
};

/** The data of an FText. It never changes, and all copies of the text share it. */
class FTextData
{
public:
	FTextData(ETextKind InKind, uint32 InFlags)
		: Kind(InKind)
		, Flags(InFlags)
	{}
	FTextData(const FTextData&) = delete;
	virtual ~FTextData() = default;

	virtual const FString& GetDisplayString() const = 0;
	virtual FString BuildSourceString() const { return GetDisplayString(); }
	/** Returns whether another text of the same kind has the same origin. */
	virtual bool IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const = 0;
	virtual void Save(FArchive& Ar) const = 0;

	void AddOwner() { Owners.fetch_add(1, std::memory_order_relaxed); }
	void Release()
	{
		if (Owners.fetch_sub(1, std::memory_order_acq_rel) == 1)
		{
			delete this;
		}
	}

	/** Is increased whenever generated texts may have changed, because of a new culture or other string tables. */
	static std::atomic<uint32> Revision;

	const ETextKind Kind;
	const uint32 Flags;

private:
	std::atomic<int32> Owners{ 1 };
};

/** A text without a key. */
class FPlainText final : public FTextData
{
public:
	FPlainText(FString&& InText, uint32 InFlags)
		: FTextData(ETextKind::None, InFlags)
		, Text(MoveTemp(InText))
	{}

	const FString& GetDisplayString() const override { return Text; }
	bool IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const override;
	void Save(FArchive& Ar) const override;

private:
	const FString Text;
};

/** A text from code or content that is found by its namespace and key. */
class FLocalizedText final : public FTextData
{
public:
	FLocalizedText(const TCHAR* InNamespace, const TCHAR* InKey, const TCHAR* InSource)
		: FTextData(ETextKind::Localized, 0)
		, Namespace(InNamespace)
		, Key(InKey)
		, Source(InSource)
	{}

	const FString& GetDisplayString() const override { return Source; }
	bool IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const override;
	void Save(FArchive& Ar) const override;

	const FString Namespace;
	const FString Key;
	const FString Source;
};

/**
 * A text that is generated when it is first read, and again after the revision has changed.
 *
 * Old results are kept until the text is destroyed, because callers may still hold references to them. Reading therefore needs no lock.
 */
class FGeneratedText : public FTextData
{
public:
	using FTextData::FTextData;
	~FGeneratedText() override;

	const FString& GetDisplayString() const final;
	FString BuildSourceString() const override { return Build(true); }

protected:
	virtual FString Build(bool bSource) const = 0;

private:
	struct FResult
	{
		uint32 Revision;
		FString Text;
		FResult* Older;
	};
	mutable std::atomic<FResult*> Latest{ nullptr };
};

class FStringTableText final : public FGeneratedText
{
public:
	FStringTableText(FName InTableId, const FString& InKey)
		: FGeneratedText(ETextKind::StringTableEntry, 0)
		, TableId(InTableId)
		, Key(InKey)
	{}

	bool IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const override;
	void Save(FArchive& Ar) const override;

	const FName TableId;
	const FString Key;

protected:
	FString Build(bool bSource) const override;
};

/** A pattern with its arguments. Arguments without names are found by their order. */
class FFormattedText final : public FGeneratedText
{
public:
	FFormattedText(const FText& InPattern, TArray<FString>&& InNames, TArray<FFormatArgumentValue>&& InValues, bool bNamed);

	bool IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const override;
	void Save(FArchive& Ar) const override;

protected:
	FString Build(bool bSource) const override;

private:
	const FText Pattern;
	const TArray<FString> Names;
	const TArray<FFormatArgumentValue> Values;
};

class FNumberText final : public FGeneratedText
{
public:
	FNumberText(bool bPercent, const FFormatArgumentValue& InValue, const FNumberFormattingOptions* InOptions, FCulturePtr InCulture);

	bool IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const override;
	void Save(FArchive& Ar) const override;

protected:
	FString Build(bool bSource) const override;

private:
	const FFormatArgumentValue Value;
	const bool bHasOptions;
	const FNumberFormattingOptions Options;
	const FCulturePtr Culture;
};

/** The upper-case or lower-case form of another text. */
class FTransformedText final : public FGeneratedText
{
public:
	FTransformedText(const FText& InSource, bool bInUpper)
		: FGeneratedText(ETextKind::Transform, static_cast<uint32>(ETextFlag::Transient))
		, Source(InSource)
		, bUpper(bInUpper)
	{}

	bool IsSameOrigin(const FTextData& Other, ETextIdenticalModeFlags Mode) const override;
	void Save(FArchive& Ar) const override;

protected:
	FString Build(bool bSource) const override;

private:
	const FText Source;
	const bool bUpper;
};

/** Puts the arguments that Find returns into a pattern, as FText::Format describes. */
FString FormatTextPattern(FStringView Pattern, const TFunctionRef<const FFormatArgumentValue*(FStringView Name)>& Find, bool bSource, int32 Depth = 0);
