#pragma once

#include "CoreMinimal.h"
#include "Factory/KRNetConstructionID.h"
#include "Serialization/ArchiveProxy.h"
#include "Templates/SubclassOf.h"

#include "KRConstructHologramMessage.generated.h"

class AActor;
class AKRBuildable;
class AKRHologram;
class UKRRecipe;

/** A client's request to build what its hologram shows. AKRHologram writes and reads the payload; the build gun fills in the rest. */
USTRUCT()
struct TESSELLARIS_API FConstructHologramMessage
{
	GENERATED_BODY()

	UPROPERTY()
	FNetConstructionID ConstructionID;

	UPROPERTY()
	TSubclassOf<UKRRecipe> Recipe;

	/** The actor that the hologram replaces, or null. */
	UPROPERTY()
	TObjectPtr<AActor> UpgradeActor;

	/** The lightweight that the hologram replaces, if UpgradeActor is a temporary, which the server does not know. */
	UPROPERTY()
	TSubclassOf<AKRBuildable> LightweightUpgradeClass;

	UPROPERTY()
	int32 LightweightUpgradeRuntimeIndex = INDEX_NONE;

	/** The payload, a stream of NumBits bits. A host sends none, because its hologram is the server's. */
	UPROPERTY()
	TArray<uint8> SerializedHologramData;

	UPROPERTY()
	int64 NumBits = 0;
};

/**
 * The archive through which holograms write and read a construct message.
 *
 * The two sides have holograms of their own, so a reference to a hologram or to one of its components travels as the names of the children that
 * lead to it. All other references take the form of the inner archive.
 */
class TESSELLARIS_API FKRHologramConstructionArchive : public FArchiveProxy
{
public:
	/** The hologram is the one at the top of the message. */
	FKRHologramConstructionArchive( AKRHologram* hologram, FArchive& innerArchive );

	using FArchiveProxy::operator<<;
	FArchive& operator<<( UObject*& value ) override;
	FArchive& operator<<( FObjectPtr& value ) override;

private:
	void WriteObjectReference( UObject* object );
	UObject* ReadObjectReference();
	UObject* ReadPlainReference();
	UObject* ReadReferenceIntoTree();

	AKRHologram* mConstructionHologram;
};
