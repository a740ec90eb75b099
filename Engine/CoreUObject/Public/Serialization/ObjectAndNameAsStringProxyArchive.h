#pragma once

#include "Serialization/NameAsStringProxyArchive.h"

/** Stores names as strings and objects as paths, so that another process can read the data. */
struct COREUOBJECT_API FObjectAndNameAsStringProxyArchive : public FNameAsStringProxyArchive
{
	/** @param bInLoadIfFindFails whether reading loads the objects that are not in memory. */
	FObjectAndNameAsStringProxyArchive(FArchive& InInnerArchive, bool bInLoadIfFindFails)
		: FNameAsStringProxyArchive(InInnerArchive)
		, bLoadIfFindFails(bInLoadIfFindFails)
	{}

	bool bLoadIfFindFails;

	using FNameAsStringProxyArchive::operator<<;
	FArchive& operator<<(UObject*& Value) override;
	FArchive& operator<<(FLazyObjectPtr& Value) override;
	FArchive& operator<<(FObjectPtr& Value) override;
	FArchive& operator<<(FSoftObjectPtr& Value) override;
	FArchive& operator<<(FSoftObjectPath& Value) override;
	FArchive& operator<<(FWeakObjectPtr& Value) override;
};
