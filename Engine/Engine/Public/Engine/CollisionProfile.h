#pragma once

#include "CollisionQueryParams.h"
#include "UObject/Object.h"
#include "CollisionProfile.generated.h"

/** The response to one channel, by its name. */
USTRUCT()
struct FResponseChannel
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=FResponseChannel)
	FName Channel;

	UPROPERTY(EditAnywhere, Category=FResponseChannel)
	TEnumAsByte<ECollisionResponse> Response = ECR_Block;
};

/** A collision profile: a named set of all settings that decide how a body collides. */
USTRUCT()
struct ENGINE_API FCollisionResponseTemplate
{
	GENERATED_BODY()

	UPROPERTY()
	FName Name;

	UPROPERTY()
	TEnumAsByte<ECollisionEnabled::Type> CollisionEnabled = ECollisionEnabled::NoCollision;

	UPROPERTY()
	FName ObjectTypeName;

	/** The responses that override the channels' default responses. */
	UPROPERTY()
	TArray<FResponseChannel> CustomResponses;

	UPROPERTY()
	FString HelpMessage;

	// These are resolved from the names above.
	TEnumAsByte<ECollisionChannel> ObjectType = ECC_WorldStatic;
	FCollisionResponseContainer ResponseToChannels = FCollisionResponseContainer(ECR_Block);
};

/** A collision channel that the game defines. */
USTRUCT()
struct FCustomChannelSetup
{
	GENERATED_BODY()

	UPROPERTY()
	TEnumAsByte<ECollisionChannel> Channel = ECC_MAX;

	UPROPERTY()
	FName Name;

	UPROPERTY()
	TEnumAsByte<ECollisionResponse> DefaultResponse = ECR_Block;

	/** Whether the channel is for traces only, so that no object has it as its type. */
	UPROPERTY()
	bool bTraceType = false;

	UPROPERTY()
	bool bStaticObject = false;
};

/** Additional responses for a profile that is defined elsewhere. */
USTRUCT()
struct FCustomProfile
{
	GENERATED_BODY()

	UPROPERTY()
	FName Name;

	UPROPERTY()
	TArray<FResponseChannel> CustomResponses;
};

/** The collision channels and profiles, loaded from the configuration. */
UCLASS(config=Engine, defaultconfig, MinimalAPI)
class ENGINE_API UCollisionProfile : public UObject
{
	GENERATED_BODY()

public:
	static const FName NoCollision_ProfileName;
	static const FName BlockAll_ProfileName;
	static const FName BlockAllDynamic_ProfileName;
	static const FName PhysicsActor_ProfileName;
	static const FName Pawn_ProfileName;
	static const FName Vehicle_ProfileName;
	static const FName DefaultProjectile_ProfileName;
	static const FName CustomCollisionProfileName;

	static UCollisionProfile* Get();

	const FCollisionResponseTemplate* FindProfile(FName ProfileName) const;
	/** Gives the channel and the responses that a trace with this profile uses. */
	static bool GetChannelAndResponseParams(FName ProfileName, ECollisionChannel& CollisionChannel, FCollisionResponseParams& ResponseParams);

	/** Returns the index of a channel, or INDEX_NONE for an unknown name. */
	int32 ReturnContainerIndexFromChannelName(FName& InOutDisplayName) const;

	ECollisionChannel ConvertToCollisionChannel(bool TraceType, int32 Index) const;
	uint32 GetStaticObjectTypes() const { return StaticObjectTypes; }

	/** Resolves the names in the configuration. The first Get calls it; call it with bForceInit after the configuration has changed. */
	void LoadProfileConfig(bool bForceInit = false);

private:
	void ResolveResponses(const TArray<FResponseChannel>& Responses, FName ProfileName, FCollisionResponseContainer& InOut) const;

	UPROPERTY(globalconfig)
	TArray<FCollisionResponseTemplate> Profiles;

	UPROPERTY(globalconfig)
	TArray<FCustomChannelSetup> DefaultChannelResponses;

	UPROPERTY(globalconfig)
	TArray<FCustomProfile> EditProfiles;

	FName ChannelNames[32];
	FCollisionResponseContainer DefaultResponses = FCollisionResponseContainer(ECR_Block);
	TArray<TEnumAsByte<ECollisionChannel>> ObjectTypes;
	TArray<TEnumAsByte<ECollisionChannel>> TraceTypes;
	uint32 StaticObjectTypes = 0;
	TMap<FName, int32> ProfileIndices;
	bool bLoaded = false;
};
