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

/** Looks after saves for somebody who need not know where they are kept. */
class TESSELLARIS_API IKRSaveManagerInterface
{
	GENERATED_BODY()

public:
	/** Somebody who is bound twice hears of every change twice. */
	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void BindOnSavesChanged( const FOnSaveManagerRefreshSaves& onRefreshSaves );

	UFUNCTION( BlueprintCallable, Category = "Save Manager" )
	virtual void UnbindOnSavesChanged( const FOnSaveManagerRefreshSaves& onRefreshSaves );

protected:
	FOnSaveManagerRefreshSavesMulti mOnSavesChanged;
};
