#pragma once

#include "UObject/Interface.h"
#include "KRSaveInterface.generated.h"

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRSaveInterface : public UInterface
{
	GENERATED_BODY()
};

/**
 * What every object answers whose state belongs in a save. Only its saved properties are stored.
 *
 * Callers use the Execute_ functions: content may answer too.
 */
class TESSELLARIS_API IKRSaveInterface
{
	GENERATED_BODY()

public:
	/** Before any object of the level is written: make the state ready for it. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	void PreSaveGame( int32 saveVersion, int32 gameVersion );

	/** After all objects of the level were written. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	void PostSaveGame( int32 saveVersion, int32 gameVersion );

	/** Just before the object's own state is read. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	void PreLoadGame( int32 saveVersion, int32 gameVersion );

	/** All objects are there and hold their state: build what follows from it. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	void PostLoadGame( int32 saveVersion, int32 gameVersion );

	/** Objects that this one depends on. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	void GatherDependencies( TArray<UObject*>& out_dependentObjects );

	/** Whether an actor is put back to where it stood. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	bool NeedTransform();

	/** Without it neither the object is saved nor what only it refers to. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "SaveGame" )
	bool ShouldSave() const;
};
