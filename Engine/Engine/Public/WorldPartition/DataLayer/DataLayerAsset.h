#pragma once

#include "Engine/DataAsset.h"
#include "DataLayerAsset.generated.h"

UENUM(BlueprintType)
enum class EDataLayerType : uint8
{
	Runtime, // Its actors come and go while the game runs.
	Editor, // Its actors are always there.
	Unknown,
};

/** Names a set of actors of a map that are there together or not at all. */
UCLASS(BlueprintType, EditInlineNew)
class ENGINE_API UDataLayerAsset : public UDataAsset
{
	GENERATED_BODY()

public:
	EDataLayerType GetType() const { return DataLayerType; }
	/** Returns whether the asset belongs to one map, and not to a package of its own. */
	bool IsPrivate() const;
	UFUNCTION(Category="Data Layer", BlueprintCallable)
	bool IsRuntime() const { return !IsPrivate() && DataLayerType == EDataLayerType::Runtime; }

private:
	UPROPERTY(Category="Data Layer", EditAnywhere)
	EDataLayerType DataLayerType = EDataLayerType::Editor;
};
