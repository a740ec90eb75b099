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

/** An object whose FKRConditionalPropertyReplicator sends some properties only to the connections that they concern. */
class TESSELLARIS_API IKRConditionalReplicationInterface
{
	GENERATED_BODY()

public:
	/** Adds the properties of the class to those of its base. Asked once for each class, of its default object. */
	virtual void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const {}

	/**
	 * Whether a property concerns the connection; null asks for the object as a whole.
	 *
	 * The answer is remembered until the object calls InvalidateRelevantPropertiesCache of its replicator.
	 */
	virtual bool IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const { return true; }

	/** The object's replicator. */
	const FKRConditionalPropertyReplicator& GetConditionalPropertyReplicator() const;

	/** Tells those whose answers follow this object's that the answers may have changed. */
	FSimpleMulticastDelegate& OnInvalidateRelevantPropertiesCache() const;
};
