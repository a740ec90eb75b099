#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "UObject/SoftObjectPtr.h"
#include "NavigationTypes.generated.h"

class AActor;

/** Identifies a polygon of navigation data. */
using NavNodeRef = uint64;
constexpr NavNodeRef INVALID_NAVNODEREF = 0;

/** If this is passed as the extent of a projection, the default extent of the navigation data is used. */
#define INVALID_NAVEXTENT (FVector::ZeroVector)

/** A location on navigation data. */
struct FNavLocation
{
	FVector Location = FVector::ZeroVector;
	NavNodeRef NodeRef = INVALID_NAVNODEREF;

	FNavLocation() = default;
	explicit FNavLocation(const FVector& InLocation, NavNodeRef InNodeRef = INVALID_NAVNODEREF)
		: Location(InLocation)
		, NodeRef(InNodeRef)
	{}
	operator FVector() const { return Location; }
};

/** The kinds of movement that an agent is capable of. */
USTRUCT(BlueprintType)
struct FMovementProperties
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	bool bCanCrouch = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	bool bCanJump = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	bool bCanWalk = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	bool bCanSwim = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	bool bCanFly = false;
};

/** What navigation needs to know about an agent. */
USTRUCT(BlueprintType)
struct ENGINE_API FNavAgentProperties : public FMovementProperties
{
	GENERATED_BODY()

	/** A negative radius or height is unknown, and fits all navigation data. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	float AgentRadius = -1.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	float AgentHeight = -1.f;

	/** The highest step that the agent climbs. A negative one leaves the choice to the navigation data. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	float AgentStepHeight = -1.f;

	/** The class of navigation data that the agent uses if there is one. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=MovementProperties)
	FSoftClassPath PreferredNavData;

	FNavAgentProperties() = default;
	FNavAgentProperties(float Radius, float Height)
		: AgentRadius(Radius)
		, AgentHeight(Height)
	{}

	bool IsValid() const { return AgentRadius >= 0.f && AgentHeight >= 0.f; }
	bool HasStepHeightOverride() const { return AgentStepHeight >= 0.f; }
	void SetPreferredNavData(TSubclassOf<AActor> NavDataClass);
	FVector GetExtent() const { return IsValid() ? FVector(AgentRadius, AgentRadius, AgentHeight / 2.f) : INVALID_NAVEXTENT; }

	static const FNavAgentProperties DefaultProperties;
};

/** An agent that the navigation system supports, with the class of its navigation data. */
USTRUCT()
struct ENGINE_API FNavDataConfig : public FNavAgentProperties
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Display)
	FName Name = TEXT("Default");

	UPROPERTY(EditAnywhere, Category=Display)
	FColor Color = FColor(140, 255, 0, 164);

	UPROPERTY(EditAnywhere, Category=Querying)
	FVector DefaultQueryExtent = FVector(50.0, 50.0, 250.0);

	UPROPERTY(EditAnywhere, Category=Generation)
	FSoftClassPath NavDataClass;

	/** Returns the class of the navigation data; null if it cannot be loaded. */
	UClass* GetNavDataClass() const;
};

/** A set of the first 16 supported agents. */
USTRUCT(BlueprintType)
struct FNavAgentSelector
{
	GENERATED_BODY()

	static constexpr int32 AllAgents = 0xffff;

	explicit FNavAgentSelector(const uint32 InBits = AllAgents)
		: PackedBits(int32(InBits) & AllAgents)
	{}

	/** One bit for each agent, in the order of the navigation system's supported agents. */
	UPROPERTY(EditAnywhere, Category=Default)
	int32 PackedBits;

	bool Contains(int32 AgentIndex) const { return AgentIndex >= 0 && AgentIndex < 16 && (PackedBits >> AgentIndex & 1); }
	/** Adds an agent. An index of 16 or more changes nothing. */
	void Set(int32 AgentIndex) { PackedBits |= AgentIndex >= 0 && AgentIndex < 16 ? 1 << AgentIndex : 0; }
	bool operator==(const FNavAgentSelector& Other) const { return PackedBits == Other.PackedBits; }
};

namespace ENavigationQueryResult
{
	enum Type
	{
		Invalid,
		Error,
		Fail,
		Success,
	};
}
