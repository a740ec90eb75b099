#pragma once

#include "CollisionShape.h"
#include "Engine/EngineTypes.h"

class AActor;
class UPrimitiveComponent;

enum class EQueryMobilityType : uint8
{
	Any,
	Static,
	Dynamic,
};

/** The options of a collision query, including the actors and components that it ignores. */
struct ENGINE_API FCollisionQueryParams
{
	using IgnoreComponentsArrayType = TArray<uint32, TInlineAllocator<8>>;
	using IgnoreActorsArrayType = TArray<uint32, TInlineAllocator<4>>;

	FName TraceTag;
	FName OwnerTag;

	/** Asks for complex collision. It has no effect, because all shapes are simple. */
	bool bTraceComplex = false;
	/** Whether to report bodies that already overlap the start of the query. */
	bool bFindInitialOverlaps = true;
	bool bReturnPhysicalMaterial = false;
	bool bIgnoreBlocks = false;
	bool bIgnoreTouches = false;
	EQueryMobilityType MobilityType = EQueryMobilityType::Any;

	FCollisionQueryParams() = default;
	FCollisionQueryParams(FName InTraceTag, bool bInTraceComplex = false, const AActor* InIgnoreActor = nullptr);
	FCollisionQueryParams(FName InTraceTag, const struct TStatId& InStatId, bool bInTraceComplex = false, const AActor* InIgnoreActor = nullptr)
		: FCollisionQueryParams(InTraceTag, bInTraceComplex, InIgnoreActor)
	{}

	static FCollisionQueryParams DefaultQueryParam;

	void AddIgnoredActor(const AActor* InIgnoreActor);
	void AddIgnoredActor(const uint32 InIgnoreActorID) { IgnoreActors.AddUnique(InIgnoreActorID); }
	void AddIgnoredActors(const TArray<AActor*>& InIgnoreActors);
	void AddIgnoredActors(const TArray<const AActor*>& InIgnoreActors);
	void AddIgnoredActors(const TArray<TWeakObjectPtr<AActor>>& InIgnoreActors);
	void AddIgnoredComponent(const UPrimitiveComponent* InIgnoreComponent);
	const IgnoreActorsArrayType& GetIgnoredActors() const { return IgnoreActors; }
	const IgnoreComponentsArrayType& GetIgnoredComponents() const { return IgnoreComponents; }

private:
	IgnoreComponentsArrayType IgnoreComponents;
	IgnoreActorsArrayType IgnoreActors;
};

/** The options of a query that uses a component's own shape. */
struct ENGINE_API FComponentQueryParams : public FCollisionQueryParams
{
	using FCollisionQueryParams::FCollisionQueryParams;

	static FComponentQueryParams DefaultComponentQueryParams;
};

/** The query's own response to each object type. The weaker of this and the body's response applies. */
struct ENGINE_API FCollisionResponseParams
{
	FCollisionResponseContainer CollisionResponse = FCollisionResponseContainer(ECR_Block);

	FCollisionResponseParams(ECollisionResponse DefaultResponse = ECR_Block)
		: CollisionResponse(DefaultResponse)
	{}
	FCollisionResponseParams(const FCollisionResponseContainer& ResponseContainer)
		: CollisionResponse(ResponseContainer)
	{}

	static FCollisionResponseParams DefaultResponseParam;
};

/** The object types that a query looks for. If none are named, which is the default, a query by object type finds all types. */
struct ENGINE_API FCollisionObjectQueryParams
{
	enum InitType
	{
		AllObjects,
		AllStaticObjects,
		AllDynamicObjects,
	};

	int32 ObjectTypesToQuery = 0; // a bit for each channel

	FCollisionObjectQueryParams() = default;
	FCollisionObjectQueryParams(ECollisionChannel QueryChannel) { AddObjectTypesToQuery(QueryChannel); }
	FCollisionObjectQueryParams(const TArray<TEnumAsByte<EObjectTypeQuery>>& ObjectTypes);
	FCollisionObjectQueryParams(InitType QueryType);
	explicit FCollisionObjectQueryParams(int32 InObjectTypesToQuery)
		: ObjectTypesToQuery(InObjectTypesToQuery)
	{}

	void AddObjectTypesToQuery(ECollisionChannel QueryChannel) { ObjectTypesToQuery |= static_cast<int32>(1u << QueryChannel); }
	int32 GetQueryBitfield() const { return ObjectTypesToQuery; }
	bool IsValid() const { return ObjectTypesToQuery != 0; }
	static bool IsValidObjectQuery(ECollisionChannel QueryChannel) { return QueryChannel < 32; }

	static FCollisionObjectQueryParams DefaultObjectQueryParam;
};

#define SCENE_QUERY_STAT(QueryName) FName(TEXT(#QueryName))
