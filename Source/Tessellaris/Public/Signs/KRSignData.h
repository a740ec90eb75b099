#pragma once

#include "Buildables/KRFactoryClipboard.h"
#include "CoreMinimal.h"
#include "Map/KRIconLibrary.h"
#include "Templates/SubclassOf.h"
#include "UObject/StructOpsTypeTraits.h"
#include "KRSignData.generated.h"

class UKRSignPrefabWidget;
class UKRSignTypeDescriptor;
struct FPropertyTag;

/** The content of a widget sign: what players edit, copy and paste, and what travels between the server and its clients. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPrefabSignData
{
	GENERATED_BODY()

	/** Returns a hash of the content. It depends on the order of the maps and on addresses, so it holds only within one process. */
	uint32 GetGUID() const;

	UPROPERTY( BlueprintReadWrite, Category = "Sign" )
	TSoftClassPtr<UKRSignPrefabWidget> PrefabLayout;

	/** The texts, by the names of their elements. */
	UPROPERTY( BlueprintReadWrite, Category = "Sign" )
	TMap<FString, FString> TextElementData;

	/** The local icon ids, by the names of their elements; -1 for no icon. */
	UPROPERTY( BlueprintReadWrite, Category = "Sign" )
	TMap<FString, int32> IconElementData;

	UPROPERTY( BlueprintReadWrite, Category = "Sign" )
	FLinearColor ForegroundColor = FLinearColor::Black;

	UPROPERTY( BlueprintReadWrite, Category = "Sign" )
	FLinearColor BackgroundColor = FLinearColor::Black;

	UPROPERTY( BlueprintReadWrite, Category = "Sign" )
	FLinearColor AuxiliaryColor = FLinearColor::Black;

	/** The level of the glow, from 0 to 3. */
	UPROPERTY( BlueprintReadWrite, Category = "Sign" )
	float Emissive = 0.f;

	UPROPERTY( BlueprintReadWrite, Category = "Sign" )
	float Glossiness = 0.f;

	UPROPERTY( BlueprintReadWrite, Category = "Sign" )
	TSubclassOf<UKRSignTypeDescriptor> SignTypeDesc;

	/** Set in content that was read from the server's answer, so that the client does not send it back as an edit. */
	bool ReceivedFromServer = false;
};

/** One text of a sign, as it is saved. */
USTRUCT()
struct TESSELLARIS_API FPrefabTextElementSaveData
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	FString ElementName;

	UPROPERTY( SaveGame )
	FString Text;
};

/** One icon of a sign, as it is saved with its world. */
USTRUCT()
struct TESSELLARIS_API FPrefabIconElementSaveData
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	FString ElementName;

	UPROPERTY( SaveGame )
	int32 IconID = 0;
};

/** One icon of a sign, as a blueprint carries it to other worlds. */
USTRUCT()
struct TESSELLARIS_API FGlobalPrefabIconElementSaveData
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	FString ElementName;

	UPROPERTY( SaveGame )
	FPersistentGlobalIconId IconID;
};

/** Reads the layout of a sign from older saves, which hold it as this struct, as a soft path or as an object reference. */
USTRUCT()
struct TESSELLARIS_API FKRSignPrefabLayoutWidgetConversionHelper
{
	GENERATED_BODY()

	bool SerializeFromMismatchedTag( const FPropertyTag& tag, FArchive& ar );

	UPROPERTY( SaveGame )
	TSoftClassPtr<UKRSignPrefabWidget> PrefabLayoutWidget;
};

template<> struct TStructOpsTypeTraits<FKRSignPrefabLayoutWidgetConversionHelper> : public TStructOpsTypeTraitsBase2<FKRSignPrefabLayoutWidgetConversionHelper>
{
	enum
	{
		WithSerializeFromMismatchedTag = true
	};
};

/** The copied content of a widget sign. */
UCLASS()
class TESSELLARIS_API UKRSignClipboardSettings : public UKRFactoryClipboardSettings
{
	GENERATED_BODY()

public:
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	FPrefabSignData mPrefabSignData;
};
