#pragma once

#include "CoreMinimal.h"
#include "UObject/Interface.h"
#include "KRSignificanceInterface.generated.h"

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRSignificanceInterface : public UInterface
{
	GENERATED_BODY()
};

/**
 * Implemented by objects that wake up while a player is near and fall asleep otherwise. They register through UKRBlueprintFunctionLibrary.
 *
 * Call the events through their Execute_ wrappers, because content classes may implement them too. The manager fires the events directly, on
 * the server as well as on clients, so an implementer must bear a gain while it is already significant.
 */
class TESSELLARIS_API IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	/** Called when a viewer has come within the object's range. */
	UFUNCTION( BlueprintNativeEvent, Category = "Significance" )
	void GainedSignificance();
	virtual void GainedSignificance_Implementation() {}

	/** Called when no viewer is within the object's range any more. */
	UFUNCTION( BlueprintNativeEvent, Category = "Significance" )
	void LostSignificance();
	virtual void LostSignificance_Implementation() {}

	/** Called when the network pass finds the object near a player. Only objects in the manager's octree take part. */
	UFUNCTION( BlueprintNativeEvent, Category = "Significance" )
	void GainedNetSignificance();
	virtual void GainedNetSignificance_Implementation() {}

	/** Called when the network pass no longer finds the object near any player. */
	UFUNCTION( BlueprintNativeEvent, Category = "Significance" )
	void LostNetSignificance();
	virtual void LostNetSignificance_Implementation() {}

	/** Called with the tick interval, in seconds, that suits the object's distance. Only objects whose DoesReduceTick is true get it. */
	UFUNCTION( BlueprintNativeEvent, Category = "Significance" )
	void UpdateSignificanceTickRate( float NewTickRate, bool bTickEnabled );
	virtual void UpdateSignificanceTickRate_Implementation( float NewTickRate, bool bTickEnabled ) {}

	/** Prepares the object before it is registered by type, for example by caching its bounds. */
	UFUNCTION()
	virtual void SetupForSignificance() {}

	/** Returns the distance within which the object is significant. With 0 or less, a default range applies. */
	UFUNCTION()
	virtual float GetSignificanceRange() { return 0.f; }

	/** Returns whether the manager may slow down and stop the object's tick. */
	virtual bool DoesReduceTick() const { return false; }
	/** Returns how many different tick intervals the object has between near and the edge of its range. */
	virtual int32 NumTickLevels() const { return 0; }
	/** Returns how the tick levels are spread over the range: evenly with 1, and closer to its edge with more. */
	virtual float GetTickExponent() const { return 1.f; }

	/** Suggests a level of detail for the object's meshes. */
	UFUNCTION()
	virtual void UpdateMeshLodLevels( int32 newLodLevel ) {}

	/** Fires GainedSignificance. Implementers override it to skip a repeated event. */
	UFUNCTION()
	virtual void GainedSignificance_Native();

	/** Fires LostSignificance. Implementers override it to skip a repeated event. */
	UFUNCTION()
	virtual void LostSignificance_Native();

	/** Stores the object's own flag. The manager calls it just before it fires the gain or the loss on a static object. */
	virtual void SetIsSignificant( bool isSignificant ) {}
};
