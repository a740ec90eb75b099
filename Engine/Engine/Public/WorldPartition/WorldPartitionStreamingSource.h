#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "WorldPartitionStreamingSource.generated.h"

UENUM(BlueprintType)
enum class EStreamingSourceTargetState : uint8
{
	Loaded,
	Activated,
};

/** A location around which cells are streamed in. */
USTRUCT(BlueprintType)
struct ENGINE_API FWorldPartitionStreamingSource
{
	GENERATED_BODY()

	UPROPERTY()
	FName Name;

	UPROPERTY()
	FVector Location = FVector::ZeroVector;

	UPROPERTY()
	FRotator Rotation = FRotator::ZeroRotator;

	UPROPERTY()
	EStreamingSourceTargetState TargetState = EStreamingSourceTargetState::Activated;

	FWorldPartitionStreamingSource() = default;
	FWorldPartitionStreamingSource(FName InName, const FVector& InLocation, const FRotator& InRotation, EStreamingSourceTargetState InTargetState)
		: Name(InName)
		, Location(InLocation)
		, Rotation(InRotation)
		, TargetState(InTargetState)
	{}
};

/** Describes a query for the cells around a location, which loads nothing. */
USTRUCT(BlueprintType)
struct ENGINE_API FWorldPartitionStreamingQuerySource
{
	GENERATED_BODY()

	UPROPERTY(BlueprintReadWrite, EditAnywhere, Category=QuerySource)
	FVector Location = FVector::ZeroVector;

	UPROPERTY(BlueprintReadWrite, EditAnywhere, Category=QuerySource)
	float Radius = 0.f;

	/** Whether to use the grid's loading range instead of the radius. */
	UPROPERTY(BlueprintReadWrite, EditAnywhere, Category=QuerySource)
	bool bUseGridLoadingRange = true;

	UPROPERTY(BlueprintReadWrite, EditAnywhere, Category=QuerySource)
	bool bSpatialQuery = true;

	UPROPERTY(BlueprintReadWrite, EditAnywhere, Category=QuerySource)
	TArray<FName> DataLayers;

	/** The grids to query; empty for all. */
	UPROPERTY(BlueprintReadWrite, EditAnywhere, Category=QuerySource)
	TArray<FName> TargetGrids;

	FWorldPartitionStreamingQuerySource() = default;
	explicit FWorldPartitionStreamingQuerySource(const FVector& InLocation)
		: Location(InLocation)
	{}
};
