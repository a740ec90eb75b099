#pragma once

#include "CoreMinimal.h"
#include "Templates/SharedPointer.h"
#include "UObject/Class.h"
#include "KRCheatBoardParameterFilter.generated.h"

enum class EResourceForm : uint8;

/** Names and selects the classes and assets that the cheat board offers for a parameter. This base class offers all of them. */
class TESSELLARIS_API IKRCheatBoardParameterFilter
{
public:
	virtual ~IKRCheatBoardParameterFilter() = default;

	/** Returns the name of the class without "BP_" and without "_C" at its end. */
	virtual FString GetPrettifiedClassName( UClass* inClass ) const;
	virtual bool IsClassFilteredOut( UClass* inClass ) const { return false; }

	virtual FString GetPrettifiedAssetName( UObject* asset ) const;
	virtual bool IsAssetFilteredOut( UObject* asset ) const { return false; }
};

/** The filter for a parameter of one cheat. The function NAME_ParamFilter of the cheat manager returns it for the cheat NAME. */
USTRUCT()
struct TESSELLARIS_API FKRCheatBoardParameterFilter
{
	GENERATED_BODY()

	TSharedPtr<IKRCheatBoardParameterFilter, ESPMode::ThreadSafe> Filter;
};

/** The filter for all parameters of one kind. The cheat board calls each function that returns one. */
USTRUCT()
struct TESSELLARIS_API FKRCheatBoardGlobalParameterFilter : public FKRCheatBoardParameterFilter
{
	GENERATED_BODY()

	/** The filter holds for parameters that take a class derived from this one, unless it is null. */
	UPROPERTY()
	TObjectPtr<UClass> BaseClassType;

	/** The filter holds for parameters that take an asset of this class, unless it is null. */
	UPROPERTY()
	TObjectPtr<UClass> BaseAssetType;
};

/** Offers the items of one form, under their display names. Leaves out the descriptors that stand for something else, such as buildings and vehicles. */
class TESSELLARIS_API FKRCheatBoardParameterFilter_ItemDescriptor : public IKRCheatBoardParameterFilter
{
public:
	explicit FKRCheatBoardParameterFilter_ItemDescriptor( EResourceForm form )
		: mForm( form )
	{}

	FString GetPrettifiedClassName( UClass* inClass ) const override;
	bool IsClassFilteredOut( UClass* inClass ) const override;

private:
	EResourceForm mForm;
};

/** Offers gameplay tests under their display names. */
class TESSELLARIS_API FKRCheatBoardParameterFilter_GameplayTest : public IKRCheatBoardParameterFilter
{
public:
	FString GetPrettifiedAssetName( UObject* asset ) const override;
};

/** Offers game phases under their display names. */
class TESSELLARIS_API FKRCheatBoardParameterFilter_GamePhase : public IKRCheatBoardParameterFilter
{
public:
	FString GetPrettifiedAssetName( UObject* asset ) const override;
};
