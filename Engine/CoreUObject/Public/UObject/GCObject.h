#pragma once

#include "Containers/UnrealString.h"
#include "UObject/UObjectGlobals.h"

/** For classes that are no objects themselves but keep objects alive. */
class COREUOBJECT_API FGCObject
{
public:
	FGCObject();
	FGCObject(const FGCObject&);
	virtual ~FGCObject();
	FGCObject& operator=(const FGCObject&) { return *this; }

	virtual void AddReferencedObjects(FReferenceCollector& Collector) = 0;
	/** For those who look for what keeps an object. */
	virtual FString GetReferencerName() const = 0;

private:
	int32 Index; // in the list of all
	friend class FGCObjectList;
};
