#pragma once

#include "CoreMinimal.h"
#include "Subsystems/Subsystem.h"
#include "Templates/Casts.h"
#include "UObject/GCObject.h"
#include "Templates/SubclassOf.h"

/** The subsystems of one owner. */
class ENGINE_API FSubsystemCollectionBase : public FGCObject
{
public:
	explicit FSubsystemCollectionBase(UClass* InBaseType);
	virtual ~FSubsystemCollectionBase() override;

	/** Makes one of each class that wants to exist, those of content included. */
	void Initialize(UObject* NewOuter);
	/** In the reverse order of their making. */
	void Deinitialize();
	bool IsInitialized() const { return Outer != nullptr; }

	/** Within a subsystem's Initialize: makes another one first. */
	USubsystem* InitializeDependency(TSubclassOf<USubsystem> SubsystemClass);
	template<typename SubsystemClass> SubsystemClass* InitializeDependency()
	{
		return Cast<SubsystemClass>(InitializeDependency(SubsystemClass::StaticClass()));
	}

	virtual void AddReferencedObjects(FReferenceCollector& Collector) override;
	virtual FString GetReferencerName() const override { return TEXT("FSubsystemCollectionBase"); }

protected:
	/** Of this class exactly, or else the first that is derived from it. */
	USubsystem* GetSubsystemInternal(UClass* SubsystemClass) const;
	const TArray<TObjectPtr<USubsystem>>& GetAll() const { return Subsystems; }
	/** The class is looked up late: collections are members of objects that exist before it may be asked for. */
	void SetBaseType(UClass* InBaseType) { BaseType = InBaseType; }

private:
	USubsystem* AddAndInitializeSubsystem(UClass* SubsystemClass);

	TArray<TObjectPtr<USubsystem>> Subsystems;
	mutable TMap<UClass*, USubsystem*> Found;
	UClass* BaseType;
	UObject* Outer = nullptr;
};

template<typename TBaseType> class FObjectSubsystemCollection : public FSubsystemCollectionBase
{
public:
	FObjectSubsystemCollection()
		: FSubsystemCollectionBase(nullptr)
	{}

	void Initialize(UObject* NewOuter)
	{
		SetBaseType(TBaseType::StaticClass());
		FSubsystemCollectionBase::Initialize(NewOuter);
	}

	template<typename SubsystemClass> SubsystemClass* GetSubsystem(const TSubclassOf<SubsystemClass>& Class) const
	{
		return static_cast<SubsystemClass*>(GetSubsystemInternal(Class));
	}

	template<typename SubsystemClass> TArray<SubsystemClass*> GetSubsystemArrayCopy(const TSubclassOf<SubsystemClass>& Class) const
	{
		TArray<SubsystemClass*> Result;
		for (const TObjectPtr<USubsystem>& Subsystem : GetAll())
		{
			if (Subsystem->IsA(Class))
			{
				Result.Add(static_cast<SubsystemClass*>(Subsystem.Get()));
			}
		}
		return Result;
	}

	template<typename Func> void ForEachSubsystem(Func&& Function) const
	{
		for (int32 Index = 0; Index < GetAll().Num(); ++Index)
		{
			Function(static_cast<TBaseType*>(GetAll()[Index].Get()));
		}
	}
};

template<typename TBaseType> using FSubsystemCollection = FObjectSubsystemCollection<TBaseType>;
