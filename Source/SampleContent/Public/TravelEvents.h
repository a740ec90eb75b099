#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "TravelEvents.generated.h"

class AActor;
class AKRBuildablePortalBase;
class AKRPipeHyperStart;

/** The bodies of the events by which gates and tube mouths carry players. */
UCLASS()
class SAMPLECONTENT_API UTravelEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Sends a player who walks into an open gate to the other end. */
	UFUNCTION()
	static void EnterGate( AKRBuildablePortalBase* gate, AActor* otherActor );
	/** Returns the plane in front of the gate, which a player has reached when he touches its trigger. */
	UFUNCTION()
	static void GetGateSurface( const AKRBuildablePortalBase* gate, FTransform& out_transform );

	/** Lets a player who walks against the mouth into its tube. */
	UFUNCTION()
	static void EnterTube( AKRPipeHyperStart* mouth, AActor* otherActor );
};
