#pragma once

#include "UObject/Interface.h"
#include "UObject/ScriptDelegates.h"
#include "KRSaveManagerInterface.generated.h"

DECLARE_DYNAMIC_DELEGATE( FOnSaveManagerRefreshSaves );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnSaveManagerRefreshSavesMulti );

UINTERFACE( meta=(CannotImplementInterfaceInBlueprint) )
class TESSELLARIS_API UKRSaveManagerInterface : public UInterface
{
	GENERATED_BODY()
};

/** Gives access to saves without the caller having to know where they are stored. */
class TESSELLARIS_API IKRSaveManagerInterface
{
	GENERATED_BODY()

public:
	/** Subscribes to changes of the saves. A delegate that is bound twice is called twice for every change. */
	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void BindOnSavesChanged( const FOnSaveManagerRefreshSaves& onRefreshSaves );

	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void UnbindOnSavesChanged( const FOnSaveManagerRefreshSaves& onRefreshSaves );

protected:
	FOnSaveManagerRefreshSavesMulti mOnSavesChanged;
};
