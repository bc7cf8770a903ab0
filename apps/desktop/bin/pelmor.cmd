@echo off
node "%~dp0..\..\cli\dist\pelmor.cjs" %*
