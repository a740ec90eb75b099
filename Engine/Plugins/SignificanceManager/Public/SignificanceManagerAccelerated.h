#pragma once

#include "Containers/SparseArray.h"
#include "SignificanceManager.h"
#include "SignificanceRangeGrid.h"
#include "SignificanceManagerAccelerated.generated.h"

/**
 * A significance manager that also tracks static objects: objects that do not move, and are significant while a viewpoint is within their range.
 *
 * An update looks only at the objects near a viewpoint and at those that were significant. A subclass describes the objects and passes the
 * changes on to them, by overriding the callbacks below. The callbacks that report a change may register and remove objects.
 */
UCLASS()
class SIGNIFICANCEMANAGER_API USignificanceManagerAccelerated : public USignificanceManager
{
	GENERATED_BODY()

public:
	/** The range of a static object whose own range is 0 or less. */
	static constexpr float DefaultStaticRange = 10000.f;
	/** The tick level of an object that no viewpoint is in range of. */
	static constexpr int32 OutOfRangeTickLevel = -1;

	/** The functions that belong to a tag. */
	struct FSignificanceTypeConfig
	{
		FName Tag;
		EPostSignificanceType PostSignificanceType = EPostSignificanceType::None;
		FManagedObjectSignificanceFunction SignificanceFunction;
		FManagedObjectPostSignificanceFunction PostSignificanceFunction;
		/** Hints for spreading the objects of the tag over several updates. This manager rates all of them in every update. */
		int32 BatchSize = 0;
		int32 BatchOffset = 0;
	};

	/** Updates all objects. An empty list of viewpoints stands for the pawns of the world's player controllers. */
	virtual void Update(TArrayView<const FTransform> Viewpoints) override;

	/** Returns the distance within which a viewpoint makes the static object significant. */
	virtual float GetSignificanceRange(UObject* Object) const { return 0.f; }
	virtual FVector GetObjectLocation(UObject* Object) const { return FVector::ZeroVector; }
	/** Returns whether the static object is told its tick level. */
	virtual bool GetIsTickManaged(UObject* Object) const { return false; }
	virtual int32 GetNumTickLevels(UObject* Object) const { return -1; }
	/** Returns the power to which distance / range is raised to find the tick level. Above 1, the highest level reaches further. */
	virtual float GetTickExponent(UObject* Object) const { return -1.f; }

	/** Called with the new state just before OnSignificanceGain or OnSignificanceLoss. */
	virtual void SetIsSignificance(UObject* Object, bool bIsSignificant) {}
	virtual void OnSignificanceLoss(UObject* Object, EPostSignificanceType PostType) {}
	virtual void OnSignificanceGain(UObject* Object, EPostSignificanceType PostType) {}
	/** Called with the first level and with each change: NumTickLevels - 1 when nearest, 0 at the edge of the range, OutOfRangeTickLevel beyond it. */
	virtual void OnSignificanceTickRateUpdate(UObject* Object, int32 TickLevel, int32 NumTickLevels) {}

	/** Hooks for a network pass. This manager has none of its own and never calls them. */
	virtual float GetServerSignificanceNetworkRange(UObject* Object) const { return 0.f; }
	virtual void OnServerSignificanceGain(UObject* Object) {}
	virtual void OnServerSignificanceLoss(UObject* Object) {}

	/**
	 * Starts to track the object, which is held weakly and begins as not significant. The next update reads its location, range and tick levels,
	 * once. Registering it again has them read again, and keeps its state. The post-significance function gets 1 for significant and 0 otherwise.
	 */
	virtual void RegisterStaticObject(UObject* Object, FName Tag, EPostSignificanceType InPostSignificanceType = EPostSignificanceType::None,
		FManagedObjectPostSignificanceFunction InPostSignificanceFunction = nullptr);
	/** Stops tracking the object, without reporting a loss. */
	virtual void RemoveStaticObject(UObject* Object);

	int32 GetNumStaticObjects() const { return StaticObjects.Num(); }
	/** Writes all static objects with their state to the log. */
	void DumpSignificanceDebugData() const;

protected:
	TArray<FSignificanceTypeConfig> SignificanceTypeConfigs;

private:
	struct FStaticObject
	{
		FObjectKey Key;
		double NearestDistanceSquared = -1.0; // To the nearest viewpoint in range; negative if there is none.
		uint32 UpdateNumber = 0; // The last update that had to look at the object.
		float Range = 0.f;
		float TickExponent = 1.f;
		int32 NumTickLevels = 0; // 0 if the tick is not managed.
		TOptional<int32> TickLevel; // The level that was reported last.
		bool bIsInGrid = false;
		bool bIsSignificant = false;
		EPostSignificanceType PostSignificanceType = EPostSignificanceType::None;
		FName Tag;
		FManagedObjectPostSignificanceFunction PostSignificanceFunction;

		bool IsInRange() const { return NearestDistanceSquared >= 0.0; }
		int32 CalculateTickLevel() const;
	};

	TArrayView<const FTransform> GatherPawnViewpoints();
	void UpdateStaticObjects(TArrayView<const FTransform> Viewpoints);
	void AddNewObjectsToGrid();
	void RemoveSomeDestroyedObjects();
	void RemoveStaticObjectById(int32 Id);
	FStaticObject& MarkForReport(int32 Id);
	FStaticObject* FindInGrid(int32 Id);
	void ReportSignificance(int32 Id);
	void ReportTickLevel(int32 Id);

	// An object's id is its index in StaticObjects. The lists of ids are not cleaned on removal, so their readers check each id.
	TSparseArray<FStaticObject> StaticObjects;
	TMap<FObjectKey, int32> IdsByObject;
	FSignificanceRangeGrid Grid;
	TArray<int32> NewIds;
	TArray<int32> SignificantIds;
	TArray<int32> IdsToReport;

	TArray<FTransform> PawnViewpoints;
	uint32 UpdateNumber = 0;
	int32 NextIdToSweep = 0;
	bool bIsUpdating = false;
};
