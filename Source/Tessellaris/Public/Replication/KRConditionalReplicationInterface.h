#pragma once

#include "CoreMinimal.h"
#include "UObject/Interface.h"
#include "KRConditionalReplicationInterface.generated.h"

class FProperty;
class UNetConnection;
struct FKRCondReplicatedProperty;
struct FKRConditionalPropertyReplicator;

UINTERFACE( meta=(CannotImplementInterfaceInBlueprint) )
class TESSELLARIS_API UKRConditionalReplicationInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by objects whose FKRConditionalPropertyReplicator sends some properties only to the connections for which they are relevant. */
class TESSELLARIS_API IKRConditionalReplicationInterface
{
	GENERATED_BODY()

public:
	/** Appends the conditional properties of the class to those of its base class. Called once for each class, on its default object. */
	virtual void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const {}

	/**
	 * Returns whether a property is relevant for the connection. A null property stands for the object as a whole.
	 * 
	 * The result is cached until the object calls InvalidateRelevantPropertiesCache on its replicator.
	 */
	virtual bool IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const { return true; }

	/** Returns the object's replicator. */
	const FKRConditionalPropertyReplicator& GetConditionalPropertyReplicator() const;

	/** Returns the delegate that is broadcast when this object's relevancy may have changed, for objects whose relevancy depends on it. */
	FSimpleMulticastDelegate& OnInvalidateRelevantPropertiesCache() const;
};
