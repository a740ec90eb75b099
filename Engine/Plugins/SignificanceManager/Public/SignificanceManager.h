#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "UObject/ObjectKey.h"
#include "UObject/SoftObjectPath.h"
#include "SignificanceManager.generated.h"

class UWorld;

/**
 * Rates registered objects against the viewpoints of a world, and lets them react to the result.
 * Each game world has one manager, of the class that SignificanceManagerClassName names. Game thread only.
 */
UCLASS(config=Engine, defaultconfig)
class SIGNIFICANCEMANAGER_API USignificanceManager : public UObject
{
	GENERATED_BODY()

public:
	struct FManagedObjectInfo;

	/** Rates an object from one viewpoint. */
	using FManagedObjectSignificanceFunction = TFunction<float(FManagedObjectInfo*, const FTransform&)>;
	/** Reacts to a rating. It gets the old and the new significance, and whether this is the last call because the object is unregistered. */
	using FManagedObjectPostSignificanceFunction = TFunction<void(FManagedObjectInfo*, float, float, bool)>;

	/** Whether the post-significance function is called, and whether it allows parallel calls. This manager makes all calls in sequence. */
	enum class EPostSignificanceType : uint8
	{
		None,
		Concurrent,
		Sequential,
	};

	/** A registered object with its functions and its latest rating. */
	struct FManagedObjectInfo
	{
		FManagedObjectInfo(UObject* InObject, FName InTag, FManagedObjectSignificanceFunction InSignificanceFunction,
			EPostSignificanceType InPostSignificanceType = EPostSignificanceType::None,
			FManagedObjectPostSignificanceFunction InPostSignificanceFunction = nullptr)
			: Object(InObject)
			, Tag(InTag)
			, PostSignificanceType(InPostSignificanceType)
			, SignificanceFunction(MoveTemp(InSignificanceFunction))
			, PostSignificanceFunction(MoveTemp(InPostSignificanceFunction))
		{}

		/** Returns null once the object has been destroyed. */
		UObject* GetObject() const { return Object.Get(); }
		FName GetTag() const { return Tag; }
		/** Returns -1 until the object has been rated. */
		float GetSignificance() const { return Significance; }

	private:
		friend class USignificanceManager;

		TWeakObjectPtr<UObject> Object;
		FName Tag;
		float Significance = -1.f;
		EPostSignificanceType PostSignificanceType;
		FManagedObjectSignificanceFunction SignificanceFunction;
		FManagedObjectPostSignificanceFunction PostSignificanceFunction;
	};

	/** Returns the manager of the world, or null if it has none. */
	static USignificanceManager* Get(const UWorld* World);
	template<class T> static T* Get(const UWorld* World) { return Cast<T>(Get(World)); }

	/** Rates every registered object by the viewpoint that gives it the best significance. */
	virtual void Update(TArrayView<const FTransform> Viewpoints);

	/** Starts to rate the object, which is held weakly. An earlier registration of the object is ended first. */
	virtual void RegisterObject(UObject* Object, FName Tag, FManagedObjectSignificanceFunction SignificanceFunction,
		EPostSignificanceType InPostSignificanceType = EPostSignificanceType::None,
		FManagedObjectPostSignificanceFunction InPostSignificanceFunction = nullptr);
	virtual void UnregisterObject(UObject* Object);

	/** Returns the objects that are registered under the tag, in the order of their registration. */
	const TArray<FManagedObjectInfo*>& GetManagedObjects(FName Tag) const;
	/** Appends all registered objects. */
	void GetManagedObjects(TArray<FManagedObjectInfo*>& OutManagedObjects) const;

	virtual UWorld* GetWorld() const override;

	/** The class of the worlds' managers. If it is empty, worlds get no manager. */
	UPROPERTY(globalconfig, EditAnywhere, Category=DefaultClasses)
	FSoftClassPath SignificanceManagerClassName;

protected:
	/** Whether a lower value means more significant. */
	bool bSortSignificanceAscending = false;

private:
	void Rate(FManagedObjectInfo& Info, TArrayView<const FTransform> Viewpoints) const;
	void Forget(FObjectKey Key);

	// The infos are shared so that a post-significance function may unregister its own object.
	TMap<FObjectKey, TSharedPtr<FManagedObjectInfo>> ManagedObjects;
	TMap<FName, TArray<FManagedObjectInfo*>> ManagedObjectsByTag;
	TArray<FObjectKey> ObjectsToRate; // Keeps its memory between updates.
};
