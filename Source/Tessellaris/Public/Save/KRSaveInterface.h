#pragma once

#include "UObject/Interface.h"
#include "KRSaveInterface.generated.h"

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRSaveInterface : public UInterface
{
	GENERATED_BODY()
};

/**
 * Implemented by every object whose state belongs in a save. Only its SaveGame properties are stored.
 * 
 * Call these functions through their Execute_ wrappers, because content classes may implement them too.
 */
class TESSELLARIS_API IKRSaveInterface
{
	GENERATED_BODY()

public:
	/** Called before any object of the level is written, to prepare the state for saving. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	void PreSaveGame( int32 saveVersion, int32 gameVersion );

	/** Called after all objects of the level were written. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	void PostSaveGame( int32 saveVersion, int32 gameVersion );

	/** Called just before the object's own state is read. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	void PreLoadGame( int32 saveVersion, int32 gameVersion );

	/** Called when all objects exist and hold their saved state, to rebuild what is derived from it. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	void PostLoadGame( int32 saveVersion, int32 gameVersion );

	/** Adds the objects that this one depends on. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	void GatherDependencies( TArray<UObject*>& out_dependentObjects );

	/** Returns whether the actor's saved transform is restored on load. Workers call it, too. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	bool NeedTransform();

	/** Returns whether the object is saved. If not, objects that only it refers to are not saved either. Workers call it, too, unless content answers it. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	bool ShouldSave() const;
};
