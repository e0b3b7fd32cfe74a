// Reads PDF documents in a worker, so that the screen never freezes.
import './older-browsers';
import 'pdfjs-dist/legacy/build/pdf.worker.min.mjs';
