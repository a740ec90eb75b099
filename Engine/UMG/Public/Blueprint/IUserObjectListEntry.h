#pragma once

#include "UObject/Interface.h"
#include "IUserObjectListEntry.generated.h"

UINTERFACE(Blueprintable)
class UMG_API UUserObjectListEntry : public UInterface
{
	GENERATED_BODY()
};

/** A user widget that shows an item of a list view. */
class UMG_API IUserObjectListEntry
{
	GENERATED_BODY()

public:
	/** Called when the widget begins to show an item. */
	UFUNCTION(BlueprintNativeEvent, Category=ObjectListEntry)
	void OnListItemObjectSet(UObject* ListItemObject);
	virtual void OnListItemObjectSet_Implementation(UObject* ListItemObject) {}
};
